/*
 * Works out the stored special fields through a constant table that pairs each type with a
 * function. Texts pass through textOrNull, which shortens them and turns an empty text into null.
 * Author, comments and creation date are fetched by way of summaryOf, which has nothing for a
 * subreport. The other dates and times are handed on as the document or the data source gives
 * them.
 */
#include "engine/analysis/items/special_fields.h"

#include "engine/datasources/data_source.h"
#include "framework/document/summary_info.h"
#include "platform/base/text.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"

namespace vr {
namespace {

constexpr size_t kLongestText = 254;  // in characters: the length of a special field counts the end too

// Here end is an offset in bytes that moves on by one whole character per step, so the cut doesn't
// split a character of several bytes. A text of 300 one-byte characters keeps its first 254; an
// empty one leaves end at 0 and gives null.
ValueBytes textOrNull(std::string_view text) {
  size_t end = 0;
  for (size_t i = 0; i < kLongestText && end < text.size(); ++i) nextCharacter(text, end);
  return end ? ValueBytes::OfText(text.substr(0, end)) : ValueBytes();
}

ValueBytes textOrNull(const RDFormulaFieldDefinition* formula) {
  return formula ? textOrNull(formula->GetFormulaText()) : ValueBytes();
}

// The test for a subreport comes first, so its own summary info isn't consulted even if there is
// some.
const SummaryInfo* summaryOf(RDReportDocument& document) {
  return document.IsSubreport() ? nullptr : document.GetSummaryInfo();
}

// A subreport goes by its report name, since its summary title isn't used.
ValueBytes titleOf(RDReportDocument& document) {
  return textOrNull(document.IsSubreport() ? document.GetReportName() : document.GetSummaryTitle());
}

ValueBytes summaryText(RDReportDocument& document, std::string (SummaryInfo::*get)() const) {
  const SummaryInfo* summary = summaryOf(document);
  return summary ? textOrNull((summary->*get)()) : ValueBytes();
}

// Both a missing summary and one without a creation time arrive at kNoDate, and both give null.
ValueBytes creationDateOf(RDReportDocument& document) {
  const SummaryInfo* summary = summaryOf(document);
  const int32_t created = summary ? summary->GetCreateTime() : kNoDate;
  return created == kNoDate ? ValueBytes() : ValueBytes::Of(created);
}

}  // namespace

const std::array<StoredSpecialField, 13> kStoredSpecialFields{{
    {vrSVTPrintDate,
     [](auto& report, auto*) {
       return ValueBytes::Of(report.GetPrintDate());
     }},
    {vrSVTPrintTime,
     [](auto& report, auto*) {
       return ValueBytes::Of(report.GetPrintTime());
     }},
    {vrSVTDataDate,
     [](auto&, auto* source) {
       return source ? ValueBytes::Of(source->GetDataDate()) : ValueBytes();
     }},
    {vrSVTDataTime,
     [](auto&, auto* source) {
       return source ? ValueBytes::Of(source->GetDataTime()) : ValueBytes();
     }},
    {vrSVTModificationDate,
     [](auto& report, auto*) {
       return ValueBytes::Of(report.modificationDate.day);
     }},
    {vrSVTModificationTime,
     [](auto& report, auto*) {
       return ValueBytes::Of(report.modificationDate.seconds);
     }},
    {vrSVTReportTitle,
     [](auto& report, auto*) {
       return titleOf(report);
     }},
    {vrSVTReportComments,
     [](auto& report, auto*) {
       return summaryText(report, &SummaryInfo::GetComments);
     }},
    {vrSVTRecordSelection,
     [](auto& report, auto*) {
       return textOrNull(report.GetReportDefinition()->GetRecordSelectionFormula());
     }},
    {vrSVTGroupSelection,
     [](auto& report, auto*) {
       return textOrNull(report.GetReportDefinition()->GetGroupSelectionFormula());
     }},
    {vrSVTFilename,
     [](auto& report, auto*) {
       return report.IsSubreport() ? ValueBytes() : textOrNull(report.GetPathName());
     }},
    {vrSVTFileAuthor,
     [](auto& report, auto*) {
       return summaryText(report, &SummaryInfo::GetAuthor);
     }},
    {vrSVTFileCreationDate,
     [](auto& report, auto*) {
       return creationDateOf(report);
     }},
}};

}  // namespace vr
