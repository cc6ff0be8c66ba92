/*
 * Places a chart in a section, keeps its type in step with its data, and draws it with sample
 * values. Data and style live in the definition, which may be absent, so most methods test for it
 * or for the style first. To draw, DrawContent has PrepareGraph fill the style's chart interface
 * from this object and do the pending layout work, and then paints it. Undo data hold the titles
 * besides what the base class stores.
 */
#include "charts/chart/chart_object.h"

#include "charts/data/detail_value_grid.h"
#include "charts/interface/chart_interface.h"
#include "framework/app/message.h"
#include "framework/draw/draw_context.h"
#include "model/library.h"
#include "report/bands/section.h"
#include "report/commands/placement.h"
#include "report/definition/report_definition.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr size_t kSampleGroups = 4, kSampleSeries = 3;  // They are named by texts that follow each other.

// Data that are not split twice are shown by a single group.
size_t countSampleGroups(const RDValueGridDefinitionBase& grid) {
  const auto* details = dynamic_cast<const RDDetailValueGridDefinition*>(&grid);
  const size_t values = details ? details->GetSummaryCount() : 1;
  // One condition with one value gives a single group; one condition with two values gives four.
  // Details shown for each record give a single group however many values they have.
  const bool single = (grid.GetConditionCount() < 2 && values < 2) || (details && details->IsForEachRecord());
  return single ? 1 : kSampleGroups;
}

}  // namespace

const ObjectKind kChartObjectKind{
    .kind = 7,
    .kindClass = 4,
    .exportKind = 40,
    .recordTag = 180,
    .endTag = 181,
    .lengthSize = 2,
    .name = textId::graphKind,
    .toolTip = textId::chartObject,
    .coclass = &typeGraphObject,
    .traits = ObjectTrait::Chart | ObjectTrait::CanCopy,
    .make = makeObject<RDChartObject>,
};

RDChartObject::RDChartObject(RDSection& section, Ref<RDChartDefinition> definition)
    : RDAnalysisObject(&section, std::move(definition)) {
  MakeDefaultName();
}

RDChartStyle* RDChartObject::GetChartStyle() const {
  return GetDefinition() ? GetChartDefinition()->GetChartStyle() : nullptr;
}

void RDChartObject::UpdateStyleFromData() {
  if (GetDefinition()) GetChartDefinition()->UpdateStyleFromData();
}

// A type that expects a second condition shows a single row, but of missing values nothing can be drawn.
bool RDChartObject::CanShowDataAs(const ChartStyleSettings& look) const {
  const RDValueGridDefinitionBase* data = GetValueGridDefinition();
  if (!data) return true;
  const auto* standard = dynamic_cast<const RDStandardValueGridDefinition*>(data);
  const size_t conditions = data->GetConditionCount(), values = standard ? standard->GetSummaryCount() : 1;
  ChartStyleSettings::DataNeeds needed;
  // A type that needs 2 conditions and 1 value accepts data with 1 condition and 1 value. One that
  // needs 2 values refuses the same data.
  return look.CheckDataFit(conditions, values, needed) ||
         (needed.values == values && needed.conditions >= conditions);
}

bool RDChartObject::RemoveField(const RDFieldDefinition* field) {
  const auto fitsData = [this] {
    return GetChartStyle() && CanShowDataAs(GetChartStyle()->settings);
  };
  const bool fitted = fitsData();  // Some leave out data from the start.
  // The base class removes the field first, because the fit can be judged only on the data that
  // remain. False can therefore also mean that the field is gone but the chart no longer fits. A
  // chart that did not fit before is not held to it.
  return RDAnalysisObject::RemoveField(field) && (!fitted || fitsData());
}

// Stores the titles too, so that undo brings back those that the chart had.
ErrorCode RDChartObject::StoreData(QMArchive& archive) const {
  if (auto e = RDAnalysisObject::StoreData(archive)) return e;
  if (!GetChartStyle()) return QMSetError(error::notSupported);
  // No count is written: LoadData reads as many titles as the style has then, so both loops must
  // run over the same titles in the same order.
  for (const ChartTitle& title : GetChartStyle()->settings.titles) {
    if (auto e = archive.WriteString(title.text)) return e;
    if (auto e = archive.WriteBool(title.isDefault)) return e;
  }
  return 0;
}

ErrorCode RDChartObject::LoadData(QMArchive& archive) {
  if (auto e = RDAnalysisObject::LoadData(archive)) return e;
  if (!GetChartStyle()) return QMSetError(error::notSupported);
  for (ChartTitle& title : GetChartStyle()->settings.titles) {
    uint16_t isDefault = 0;
    if (auto e = archive.ReadString(title.text)) return e;
    // A flag takes a whole word in the archive and is read back as one.
    if (auto e = archive.ReadWord(isDefault)) return e;
    title.isDefault = isDefault;
  }
  return 0;
}

ErrorCode RDChartObject::UpdateAfterChange() {
  RDSection* section = GetSection();
  RDSection* target = section ? sectionForChart(*section) : nullptr;
  // Fails before anything has moved. An object without a section passes and goes on to the base
  // class.
  if (section && !target) return QMSetError(error::notSupported);
  if (target != section) {
    target->AddObject(section->RemoveObject(*this));
    // The old height within the section means nothing in the new one, so the chart goes to the top
    // and keeps only its horizontal place.
    SetPosition({GetPosition().x, 0});
    // The section grows but never shrinks: a chart 3000 high raises a section of 1200 to 3000 and
    // leaves one of 4000 alone.
    target->SetHeight(std::max(target->GetHeight(), GetHeight()));
  }
  return RDAnalysisObject::UpdateAfterChange();
}

// ---- Drawing

const DSAnalysisGrid* RDChartObject::GetSampleValues() const {
  const RDValueGridDefinitionBase* grid = GetValueGridDefinition();
  if (!grid) return nullptr;
  const size_t groups = countSampleGroups(*grid);
  // The sample depends on the grid only through the number of groups, so it is kept until that
  // number changes.
  if (sample_ && sample_->GetGroupCount() == groups) return sample_.get();
  auto sample = makeRef<DSAnalysisGrid>(*this);
  for (size_t group = 0; group < groups; ++group)
    sample->AddGroup(resourceText(textId::sampleGroups + uint32_t(group)));
  for (size_t series = 0; series < kSampleSeries; ++series)
    sample->AddSeries(resourceText(textId::sampleSeries + uint32_t(series)));
  // The first group and series get 100, shown as 1; the fourth group's third series gets (3 + 2 +
  // 1) * 100 = 600, shown as 6. A single group has 1 to 3.
  for (size_t group = 0; group < sample->GetGroupCount(); ++group)
    for (size_t series = 0; series < kSampleSeries; ++series)
      sample->AddNumber(group, series, double(group + series + 1) * 100);  // hundredths: 1 to 6
  sample_ = std::move(sample);
  return sample_.get();
}

bool RDChartObject::PrepareGraph(QMDrawContext& context, const Rect& place, RDChartStyle& style) const {
  DSChartInterface* chart = style.SelectGraph();
  if (!chart || !GetSampleValues()) return false;
  static_cast<void>(chart->SetData(nullptr));  // Lets go of the drawing that was shown last.
  if (style.pending.fixAxisTitle) chart->FixAxisTitle(context, place, style.settings);
  // A result other than 0 is an error. The pending work is then still noted in the style and is
  // tried again at the next drawing.
  if (chart->SetDataFromChartObject(*this)) return false;
  // Taking the work out of the style clears it, so each piece is done once and not at every
  // drawing.
  const PendingChartWork work = std::exchange(style.pending, {});
  if (work.applyLegend) chart->ApplyLegendSettings();
  if (work.measure) chart->Measure(context, place, /*keepFrame=*/false);
  if (work.placeElements) chart->PlaceDefaultElements(context, place, style.settings.legendPosition);
  return true;
}

bool RDChartObject::DrawContent(QMDrawContext& context, Point offset, std::optional<Color>) {
  RDChartStyle* style = GetChartStyle();
  if (!style) return true;
  const Rect place = GetContentRect().moved(offset);
  context.GetDC()->SetBkOpaque(false);
  // When preparing fails, the place stays empty and drawing still counts as done. After success
  // SelectGraph cannot be null, as PrepareGraph has tested it.
  if (PrepareGraph(context, place, *style)) style->SelectGraph()->Draw(context, place);
  return true;
}

}  // namespace vr
