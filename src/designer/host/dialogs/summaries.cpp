// New summaries, running totals and charts, and where they are placed.
#include <algorithm>

#include "charts/commands/chart_commands.h"
#include "database/definition/database_definition.h"
#include "designer/experts/chart/chart_sheet.h"
#include "designer/grouping/grouping_sheet.h"
#include "designer/host/report_design.h"
#include "designer/sorting/running_total_expert.h"
#include "framework/draw/font_manager.h"
#include "framework/draw/logical_font.h"
#include "framework/options/designer_options.h"
#include "platform/base/text.h"
#include "report/bands/areas.h"
#include "report/commands/formats/insert_new_field.h"
#include "report/commands/formats/new_field_object.h"
#include "report/commands/groups/insert_summary.h"
#include "report/commands/placement.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/sample_length.h"
#include "report/fields/summary_field.h"
#include "report/fields/summary_kinds.h"
#include "text_ids.h"

namespace vr {
namespace {

const LogicalFont* fontOf(const RDReportDefinition& report, NewObjectFontSlot slot) {
  return GetNewObjectFont(*report.GetFontManager(), slot);
}

// Room for so many characters of an average width, but for no more than other new fields get: a column may
// hold thousands.
Size sizeOfCharacters(const RDReportDefinition& report, size_t characters) {
  constexpr Size kWithoutFont{1440, 1440};
  constexpr size_t kMostCharacters = 41;
  const LogicalFont* const font = fontOf(report, NewObjectFontSlot::Field);
  if (!font) return kWithoutFont;
  return {int32_t(std::min(characters, kMostCharacters)) * font->GetMetrics().aveCharWidth,
          font->GetMetrics().height};
}

Size sizeOfTotal(const RDReportDefinition& report, const RDFieldDefinition& summarized,
                 VRSummaryType operation) {
  return IsStringOrMemoType(summaryTypeOf(operation, summarized))
             ? sizeOfCharacters(report, sampleLengthOf(summarized))
             : sizeOfNewTotal(report, summarized, operation);
}

// Where a field is shown.
struct Column {
  int32_t left = 0, right = 0;
  int32_t freeFrom = 0;  // where the object to its left ends
  const LogicalFont* font = nullptr;
};

Column columnOf(const RDFieldObject* shown) {
  if (!shown) return {};
  const Rect rect = shown->GetContentRect();
  return {rect.left, rect.right, RoomBeside(*shown).left, shown->GetFont()};
}

// A total may have a larger font than the texts above it.
int32_t widthOfTexts(const Column& column, const LogicalFont* font) {
  const int32_t width = column.right - column.left;
  if (!font || !column.font || column.font->GetMetrics().aveCharWidth <= 0) return width;
  return std::max(width,
                  MulDiv(width, font->GetMetrics().aveCharWidth, column.font->GetMetrics().aveCharWidth));
}

// How wide a total below the column gets; 0 without a column. Numbers may need more than the field that they
// add up, and a sum in the billions takes what there is as far as the next column.
int32_t widthBelow(const RDReportDefinition& report, const Column& column,
                   const RDFieldDefinition& summarized, VRSummaryType operation) {
  const int32_t width = column.right - column.left;
  if (width <= 0) return 0;
  if (IsStringOrMemoType(summaryTypeOf(operation, summarized)))
    return widthOfTexts(column, fontOf(report, NewObjectFontSlot::SummaryField));
  const int32_t needed = sizeOfTotal(report, summarized, operation).cx;
  if (operation != vrSTSum) return std::max(width, needed);
  // A sum gets at least the room of a maximum, which is as wide as a single value.
  const int32_t least = std::max(width, sizeOfTotal(report, summarized, vrSTMaximum).cx);
  return std::max(least, std::min(needed, column.right - column.freeFrom));
}

// A field that is only known while pages are made, such as another summary, cannot be summed up.
bool canBeSummedUp(const RDFieldDefinition* field) {
  return field && field->CanBeGrouped();
}

}  // namespace

// ---- Summaries

// New summaries stand below the object that shows the field. Where that is too narrow, a number begins
// further left, and anything else ends further right.
Status ReportDesign::addSummary(GroupingUse use, int32_t nameId, const RDFieldObject* shown) {
  if (shown && !canBeSummedUp(shown->GetFieldDefinition())) return E_INVALIDARG;
  if (shown && use == GroupingUse::InsertSubtotal && !shown->GetFieldDefinition()->IsNumeric())
    return E_INVALIDARG;
  SummaryDesign given;
  if (shown) given.field.Set(shown->GetFieldDefinition());
  Column above = columnOf(shown);
  const std::optional<SummaryDesign> made = askForSummary(nullptr, report(), use, std::move(given));
  if (!made) return {};

  const RDFieldDefinition& field = *made->field;
  if (!shown) above = columnOf(report().FindObjectInAreas(field));
  const LogicalFont* const font = fontOf(report(), NewObjectFontSlot::SummaryField);
  const Size needed = sizeOfTotal(report(), field, made->choice.operation);
  Rect rect{0, 0, needed.cx, needed.cy};
  if (const int32_t width = widthBelow(report(), above, field, made->choice.operation)) {
    const bool endsBelow = IsNumericType(summaryTypeOf(made->choice.operation, field));
    rect.left = endsBelow ? std::max(above.right - width, 0) : above.left;
    rect.right = rect.left + width;
  }

  const NewSummary summary{field, made->choice, font ? font->GetKey() : FontKey(), rect};
  if (!made->levels.empty()) return submit<InsertSummaryGroupCommand>(nameId, summary, made->levels);
  const GroupDesign& group = made->group;
  return submit<InsertSummaryCommand>(
      nameId, summary,
      NewGroup{group.options, group.repeatHeader, group.keepTogether, /*insertNameField=*/true},
      /*ignoreOrder=*/false);
}

Status ReportDesign::insertSummary(Ready, RDFieldObject* object) {
  return addSummary(GroupingUse::InsertSummary, textId::insertSummaryCaption, object);
}

Status ReportDesign::insertSubtotal(Ready, RDFieldObject* object) {
  return addSummary(GroupingUse::InsertSubtotal, textId::insertSubtotalCaption, object);
}

Status ReportDesign::insertGrandTotal(Ready, RDFieldObject* object) {
  return addSummary(GroupingUse::InsertGrandTotal, textId::insertGrandTotalCaption, object);
}

int32_t ReportDesign::getNSummaryFieldsInGroup() const {
  return int32_t(
      std::ranges::count_if(report().GetFieldManager().GetFields(FieldKind::Summary), [](auto* field) {
        const auto& summary = static_cast<const RDSummaryFieldDefinition&>(*field);
        return summary.GetGroupNumber() > 0 && summary.GetUsesOfReport() > 0;
      }));
}

// Hosts expect "no" also where only one field can be summarized. Columns are counted without making fields
// for them, of which every host would be told.
Result<One> ReportDesign::enableInsertSummary() const {
  size_t offered = 0;
  for (const FieldKind kind : {FieldKind::Formula, FieldKind::SQLExpression})
    offered += size_t(std::ranges::count_if(report().GetFieldManager().GetFields(kind),
                                            [](auto* field) { return field->CanBeGrouped(); }));
  const DBDatabaseDefinition& database = report().GetDatabaseDefinition();
  std::vector<DBColumnInfo> columns;
  for (uint16_t i = 0; i < database.GetTableCount() && offered <= 1; ++i) {
    if (auto e = database.GetTableFields(i, columns)) return e;
    offered += size_t(std::ranges::count_if(columns, [](const DBColumnInfo& column) {
      return !IsMemoType(column.type) && !IsBinaryType(column.type);
    }));
  }
  return One(offered > 1);
}

// ---- Running totals

Status ReportDesign::newRunningTotalField(Ready, HostWindow parent) {
  RunningTotalExpert expert(parent, report().GetFieldManager());
  if (expert.DoModal() != IDOK) return {};
  return submit<NewRunningTotalCommand>(expert.GetName(), expert.GetRequest());
}

// The group with which the total begins anew; null: it runs through the report.
static const RDAreaPair* groupOfReset(const RDReportDefinition& report,
                                      const RDRunningTotalCondition& reset) {
  if (reset.GetConditionKind() == vrRTEvalOnChangeOfGroup) return reset.GetGroupArea();
  if (reset.GetConditionKind() != vrRTEvalOnChangeOfField) return nullptr;
  for (uint16_t i = 0; i < report.GetNumberOfGroups(); ++i) {
    const RDGroupAreaPair* const group = report.GetGroupAreaPair(i);
    if (group->GetGroupOptions().GetConditionField() == reset.GetConditionField()) return group;
  }
  return nullptr;
}

// The running total stands in the footer of the group, below the object that shows its field, or else beside
// that. The user chooses another field if that one cannot be summed up.
Status ReportDesign::insertRunningTotal(Ready, RDFieldObject& shown) {
  const FieldReference field(nullptr, shown.GetFieldDefinition(), CountedAs::Hold);
  const Rect place = shown.GetContentRect();
  const int32_t sectionOfField = report().GetSectionIndex(shown.GetSection());
  if (!field) return {};
  RunningTotalExpert expert(nullptr, report().GetFieldManager(),
                            canBeSummedUp(field.get()) ? field.get() : nullptr);
  if (expert.DoModal() != IDOK) return {};

  const RunningTotalRequest request = expert.GetRequest();
  Size size = sizeOfCharacters(report(), characterCount(expert.GetName()));
  size.cx = std::max(size.cx, sizeOfTotal(report(), *request.operands.field, request.operands.operation).cx);
  const std::vector<RDSection*>& sections = report().GetSections();
  const RDSection* section =
      size_t(sectionOfField) < sections.size() ? sections[size_t(sectionOfField)] : nullptr;
  Rect rect = Rect{0, 0, size.cx, size.cy}.moved(place.topLeft());
  FreePlace sought = FreePlace::Beside;
  const RDAreaPair* const group = groupOfReset(report(), request.reset);
  if (group && !group->GetFooterArea().GetSections().IsEmpty()) {
    section = group->GetFooterArea().GetSections()[0];
    rect = Rect{0, 0, size.cx, size.cy}.moved({std::max(place.right - size.cx, 0), 0});
    sought = FreePlace::Below;
  }
  if (!section) return E_POINTER;  // It has gone meanwhile.
  const LogicalFont* const font = fontOf(report(), NewObjectFontSlot::Field);
  return submit<InsertRunningTotalFieldCommand>(
      expert.GetName(), request,
      FieldInsertion{
          .section = *section, .rect = rect, .font = font ? font->GetKey() : FontKey(), .sought = sought});
}

// ---- Charts

Status ReportDesign::insertChart(Ready, HostWindow parent, RDCrossTabObject* crossTab) {
  constexpr Rect kPlace{60, 40, 7260, 4360};  // twips
  std::optional<ChartExpertResult> chart = InsertChartWithExpert(parent, report(), crossTab);
  if (!chart) return {};
  auto command = std::make_unique<InsertChartCommand>(object(), std::move(chart->data),
                                                      std::move(chart->style), *chart->section, kPlace);
  command->SeekFreePlace(FreePlace::Below);
  return submit(std::move(command));
}

}  // namespace vr
