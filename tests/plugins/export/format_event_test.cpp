// What a client changes while a section is formatted, in the formats that take records.
#include "client/FieldObject.h"
#include "client/Section.h"
#include "client/TextObject.h"
#include "library_export.h"
#include "output/export/options_api.h"
#include "report/bands/areas.h"
#include "report/bands/section.h"
#include "report/fields/special_fields.h"
#include "report/objects/field_object.h"
#include "report/text/text_object.h"
#include "sheet_cells.h"
#include "support/handles.h"
#include "support/kept_report.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("A format event hides records and values, and colours them, also where they are exported") {
  KeptReport report(4);
  const auto details = handleOf<client::Section>(*report.details().GetProxy());
  const auto amount = handleOf<client::FieldObject>(*report.details().GetObjects()[1]->GetProxy());
  RDReportObject& added =
      report.details().AddObject(RDTextObject::CreateWithText(&report.details(), "text", nullptr));
  added.SetRect({5000, 0, 6000, 240});
  const auto text = handleOf<client::TextObject>(*added.GetProxy());
  // The number of the event tells the handler which record it has. The records come as s, r, q and
  // p, so r is hidden, q loses its amount and p is coloured.
  int records = 0;
  const auto listening = details.onFormat([&](const client::Object&) {
    ++records;
    if (records == 2) details.setSuppress(true);
    if (records == 3) amount.setSuppress(true);
    if (records == 4) amount.setTextColor(0x0000FF);
    if (records == 4) text.setTextColor(0x00FF00);
  });
  report.document().BeginPrintFormatting();
  ExportDataOptions plain;
  // What the handler sets holds for one record only: q follows although r was suppressed, and p
  // has its amount again.
  CHECK(LibraryExport("k7msepv").run(report.document(), 0, &plain) == "s,2\r\nq,\r\np,5\r\n");
  // Each export formats all records anew, so the handler has to count from the start.
  records = 0;
  const std::string sheet = LibraryExport("k7mxls").run(report.document(), 7);
  CHECK(cellsOf(sheet) == "A1 's|B1 2|C1 'text|A2 'q|C2 'text|A3 'p|B3 5|C3 'text|");
  const std::string styles = partOf(sheet, "styles");
  // The client's colours have red in the lowest byte, while the sheet has opacity first and then
  // red. So 0x0000FF becomes FFFF0000, and each colour is expected just once among the styles.
  for (const char* colour : {"FFFF0000", "FF00FF00"}) CHECK(countOf(styles, colour) == 1);
  report.document().EndPrintFormatting();
}

TEST_CASE("A format event decides for each record how a value is shown, also where it is exported") {
  KeptReport report(4);
  report.show(report.details(), report.addFormula("Marked", "\"<b>\" + {O.City} + \"</b>\""));
  report.show(report.details(), report.addFormula("Same", "\"same\""));
  const auto details = handleOf<client::Section>(*report.details().GetProxy());
  // The amount has index 1, so the two formulas that were added after it are objects 2 and 3.
  const auto shown = [&](int32_t i) {
    return handleOf<client::FieldObject>(*report.details().GetObjects()[i]->GetProxy());
  };
  const client::FieldObject city = shown(0), marked = shown(2), same = shown(3);
  int records = 0;
  const auto listening = details.onFormat([&](const client::Object&) {
    ++records;
    if (records == 2) marked.setTextFormat(vrHTMLText);
    if (records == 3) same.setSuppressIfDuplicated(true);
    if (records == 4) city.setHorAlignment(vrRightAlign);
  });
  report.document().BeginPrintFormatting();
  // Sets the count back before each export, as the handler picks the records by number.
  const auto exported = [&](const char* library, uint32_t format, void* options = nullptr) {
    records = 0;
    return LibraryExport(library).run(report.document(), format, options);
  };
  ExportDataOptions plain;
  // The second of four records is read as HTML, so its tags are not part of the text and three
  // remain.
  CHECK(countOf(exported("k7msepv", 0, &plain), "<b>") == 3);
  const std::string cells = cellsOf(exported("k7mxls", 7));
  CHECK(countOf(cells, "&lt;b&gt;") == 3);
  // The third value repeats the second and is suppressed as a duplicate, which leaves three of
  // four.
  CHECK(countOf(cells, "'same") == 3);
  // In a worksheet of this kind a quotation mark before a label aligns it to the right. Only p,
  // the fourth record, is aligned so.
  CHECK(countOf(exported("k7mwks", 1), "\"p") == 1);
  report.document().EndPrintFormatting();
}

TEST_CASE("Where a page leaves out the name of a group, so does a table") {
  // The column goes only if the header is suppressed for good and nobody listens. With the formula
  // it stays, and just the cell of A is empty. With a handler on a hidden header it stays too,
  // with all its cells empty.
  const struct {
    bool isHidden, isHeard;
    const char *formula, *table;
  } kCases[] = {
      {false, false, "{O.Country} = 'A'", "Country,City,Amount\r\n,s,6\r\nB,q,4\r\n"},
      {false, true, "", "Country,City,Amount\r\nA,s,6\r\nB,q,4\r\n"},
      {true, false, "", "City,Amount\r\ns,6\r\nq,4\r\n"},
      {true, true, "", "Country,City,Amount\r\n,s,6\r\n,q,4\r\n"},  // The handler might show it.
  };
  for (const auto& c : kCases) {
    KeptReport report(5);
    report.select("{O.Country} <= 'B'");
    RDGroupAreaPair& country = report.addGroup(report.field("O.Country"));
    RDSection& header = *country.GetHeaderArea().GetSections()[0];
    report.show(header, *country.GetGroupOptions().GetGroupNameField());
    header.GetDesignOptions().edit().suppress = c.isHidden;
    // An empty text in the table of cases means that no formula is set at all.
    if (*c.formula)
      header.GetDesignOptions().SetFormula(SectionOption::Suppress,
                                           report.conditional(kFlagAttribute, c.formula));
    // Declared outside the condition so that it lasts until the export is done. The handler itself
    // does nothing, since its mere presence has to make the difference.
    client::Listening listening;
    if (c.isHeard)
      listening = handleOf<client::Section>(*header.GetProxy()).onFormat([](const client::Object&) {});
    report.document().BeginPrintFormatting();
    ExportValueLinesOptions options;
    CHECK(LibraryExport("k7msepv").run(report.document(), 0, &options) == c.table);
    report.document().EndPrintFormatting();
  }
}
