/*
 * Gives a document a summary, a path, a print time and a selection, loads its records, and
 * compares the special fields with the bytes expected for them. The cases run in step with
 * kStoredSpecialFields, where the type at each index is checked before its value.
 */
#include "engine/analysis/items/special_fields.h"

#include "engine/datasources/orders.h"
#include "framework/document/summary_info.h"

using namespace vr;

TEST_CASE_FIXTURE(Orders, "Special fields tell of the report, its file and its data") {
  SummaryInfo& summary = *document().GetSummaryInfo();
  summary.SetTitle("Orders");
  summary.SetAuthor("Björn");
  std::string comments;
  // In UTF-8 each letter takes two bytes, so this makes 300 characters in 600 bytes. The 508 bytes
  // expected below are 254 whole characters: the cut must not split one.
  for (int i = 0; i < 300; ++i) comments += "ä";
  summary.SetComments(comments);
  summary.RecordCreateTime();
  document().SetPathName("/reports/orders", false);
  document().SetPrintDate(730000, true);
  document().SetPrintTime(3600, true);
  selectRecords("{O.Id} = 1");
  must(load());
  // Set after loading, so the expected 729000 and 7200 show that the fields take the document's
  // present values.
  document().modificationDate = {729000, 7200};  // designing has changed it

  const std::pair<VRSpecialVarType, ValueBytes> cases[] = {
      {vrSVTPrintDate, ValueBytes::Of(730000)},
      {vrSVTPrintTime, ValueBytes::Of(3600)},
      {vrSVTDataDate, ValueBytes::Of(source().GetDataDate())},
      {vrSVTDataTime, ValueBytes::Of(source().GetDataTime())},
      {vrSVTModificationDate, ValueBytes::Of(729000)},
      {vrSVTModificationTime, ValueBytes::Of(7200)},
      {vrSVTReportTitle, ValueBytes::OfText("Orders")},
      {vrSVTReportComments, ValueBytes::OfText(comments.substr(0, 508))},  // 254 characters
      {vrSVTRecordSelection, ValueBytes::OfText("{O.Id} = 1")},
      {vrSVTGroupSelection, ValueBytes()},
      {vrSVTFilename, ValueBytes::OfText("/reports/orders")},
      {vrSVTFileAuthor, ValueBytes::OfText("Björn")},
      {vrSVTFileCreationDate, ValueBytes::Of(summary.GetCreateTime())},
  };
  // Entries are matched by index, so inserting one in the middle of kStoredSpecialFields shifts
  // every case after it.
  for (size_t i = 0; i < std::size(cases); ++i) {
    CAPTURE(i);
    CHECK(kStoredSpecialFields[i].type == cases[i].first);
    CHECK(kStoredSpecialFields[i].value(document(), &source()) == cases[i].second);
  }
  CHECK(source().GetDataDateTimeText().starts_with("Today  "));
}
