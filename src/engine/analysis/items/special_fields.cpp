#include "engine/analysis/items/special_fields.h"

#include "engine/datasources/data_source.h"
#include "framework/document/summary_info.h"
#include "platform/base/text.h"
#include "report/definition/formatted_report.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"

namespace vr {
namespace {

constexpr size_t kLongestText = 254;  // in characters: the length of a special field counts the end too

ValueBytes textOrNull(std::string_view text) {
  size_t end = 0;
  for (size_t i = 0; i < kLongestText && end < text.size(); ++i) nextCharacter(text, end);
  return end ? ValueBytes::OfText(text.substr(0, end)) : ValueBytes();
}

ValueBytes textOrNull(const RDFormulaFieldDefinition* formula) {
  return formula ? textOrNull(formula->GetFormulaText()) : ValueBytes();
}

const SummaryInfo* summaryOf(RDReportDocument& document) {
  return document.IsSubreport() ? nullptr : document.GetSummaryInfo();
}

ValueBytes titleOf(RDReportDocument& document) {
  return textOrNull(document.IsSubreport() ? document.GetReportName() : document.GetSummaryTitle());
}

ValueBytes summaryText(RDReportDocument& document, std::string (SummaryInfo::*get)() const) {
  const SummaryInfo* summary = summaryOf(document);
  return summary ? textOrNull((summary->*get)()) : ValueBytes();
}

ValueBytes creationDateOf(RDReportDocument& document) {
  const SummaryInfo* summary = summaryOf(document);
  const int32_t created = summary ? summary->GetCreateTime() : kNoDate;
  return created == kNoDate ? ValueBytes() : ValueBytes::Of(created);
}

}  // namespace

const std::array<StoredSpecialField, 13> kStoredSpecialFields{{
    {vrSVTPrintDate,
     [](auto& source) {
       return ValueBytes::Of(source.GetDocument()->GetPrintDate());
     }},
    {vrSVTPrintTime,
     [](auto& source) {
       return ValueBytes::Of(source.GetDocument()->GetPrintTime());
     }},
    {vrSVTDataDate,
     [](auto& source) {
       return ValueBytes::Of(source.GetDataDate());
     }},
    {vrSVTDataTime,
     [](auto& source) {
       return ValueBytes::Of(source.GetDataTime());
     }},
    {vrSVTModificationDate,
     [](auto& source) {
       return ValueBytes::Of(source.GetDocument()->modificationDate.day);
     }},
    {vrSVTModificationTime,
     [](auto& source) {
       return ValueBytes::Of(source.GetDocument()->modificationDate.seconds);
     }},
    {vrSVTReportTitle,
     [](auto& source) {
       return titleOf(*source.GetDocument());
     }},
    {vrSVTReportComments,
     [](auto& source) {
       return summaryText(*source.GetDocument(), &SummaryInfo::GetComments);
     }},
    {vrSVTRecordSelection,
     [](auto& source) {
       return textOrNull(source.GetFormattedReport().GetRecordSelectionFormula());
     }},
    {vrSVTGroupSelection,
     [](auto& source) {
       return textOrNull(source.GetFormattedReport().GetDefinition().GetGroupSelectionFormula());
     }},
    {vrSVTFilename,
     [](auto& source) {
       RDReportDocument& document = *source.GetDocument();
       return document.IsSubreport() ? ValueBytes() : textOrNull(document.GetPathName());
     }},
    {vrSVTFileAuthor,
     [](auto& source) {
       return summaryText(*source.GetDocument(), &SummaryInfo::GetAuthor);
     }},
    {vrSVTFileCreationDate,
     [](auto& source) {
       return creationDateOf(*source.GetDocument());
     }},
}};

}  // namespace vr
