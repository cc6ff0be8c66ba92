#include "charts/data/cross_tab_value_grid.h"

#include "charts/data/grid_records.h"
#include "engine/grids/object/cross_tab_object.h"
#include "report/bands/areas.h"
#include "report/bands/placed_objects.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_definition.h"
#include "report/hints.h"

namespace vr {
namespace {

constexpr uint16_t kCrossTabGridEnd = 291;

size_t groupsOn(const RDCrossTabObject& crossTab, Axis axis) {
  return crossTab.GetDefinition().GetGroupCount(axis);
}

}  // namespace

// The definition as it is stored. An archive always has all of it.
struct RDCrossTabValueGridDefinition::Stored {
  uint8_t number = 0;
  GridLayout layout = GridLayout::Columns;
  uint16_t summary = 0;
  bool subdivided = false, bound = true;
};

namespace {

using StoredCrossTabGrid = RDCrossTabValueGridDefinition::Stored;
constexpr Step<StoredCrossTabGrid> kCrossTabGridSteps[] = {
    field<&StoredCrossTabGrid::number>(As::Byte),
    field<&StoredCrossTabGrid::layout>(As::Compact),
    field<&StoredCrossTabGrid::summary>(As::Word),
    field<&StoredCrossTabGrid::subdivided>(As::Short),
    field<&StoredCrossTabGrid::bound>(As::Short, {.group = 1}),
};
constexpr RecordForm<StoredCrossTabGrid> kCrossTabGridForm{290, kRecordVersion, 4, kCrossTabGridSteps};

}  // namespace

RDCrossTabValueGridDefinition::RDCrossTabValueGridDefinition(RDReportDefinition& report)
    : RDValueGridDefinitionBase(report) {}

RDCrossTabValueGridDefinition::RDCrossTabValueGridDefinition(RDReportDefinition& report,
                                                             RDCrossTabObject& crossTab, size_t summary,
                                                             GridLayout layout, bool subdivided)
    : RDValueGridDefinitionBase(report), layout_(layout), subdivided_(subdivided) {
  SetCrossTabObject(&crossTab);
  SetSummaryIndex(summary);
}

RDCrossTabValueGridDefinition::~RDCrossTabValueGridDefinition() {
  SetCrossTabObject(nullptr);
}

void RDCrossTabValueGridDefinition::SetCrossTabObject(RDCrossTabObject* crossTab) {
  if (crossTab_) crossTab_->RemoveDependent(this);
  crossTab_ = crossTab;
  if (crossTab_) crossTab_->AddDependent(this);
}

void RDCrossTabValueGridDefinition::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  if (source != crossTab_) return;
  if (hint == HintDeleted) SetCrossTabObject(nullptr);
  // The chart stays with the summary that it shows now: the cross-tab may have got its first one, or have
  // lost some.
  if (hint == HintStale) SetSummaryIndex(GetSummaryIndex());
}

// ---- What it shows

const RDReportObject* RDCrossTabValueGridDefinition::GetShownGrid() const {
  return crossTab_;
}

// A side without groups gives way to the other. Where the chosen side has only one group, the second group
// comes from the other side.
GridLayout RDCrossTabValueGridDefinition::GetLayoutMode() const {
  using enum GridLayout;
  if (!crossTab_ || layout_ == None) return layout_;
  const size_t rows = groupsOn(*crossTab_, Axis::Rows), columns = groupsOn(*crossTab_, Axis::Columns);
  if (!columns && (rows || layout_ == Rows)) return Rows;
  if (!rows) return Columns;
  if (layout_ == Rows && rows == 1 && subdivided_) return RowsByColumns;
  if (layout_ == Columns && columns == 1 && subdivided_) return ColumnsByRows;
  return layout_;
}

bool RDCrossTabValueGridDefinition::IsSubdivided() const {
  return subdivided_ && (!crossTab_ || crossTab_->GetGroupCount() > 1);
}

uint16_t RDCrossTabValueGridDefinition::crossTabLevel() const {
  const RDSection* section = crossTab_ ? crossTab_->GetSection() : nullptr;
  const RDAreaPair* pair = section ? section->GetAreaPair() : nullptr;
  return pair ? uint16_t(std::max<int16_t>(pair->GetGroupNumber(), 0)) : 0;
}

uint16_t RDCrossTabValueGridDefinition::GetShownLevel() const {
  return std::min(level_, crossTabLevel());
}

size_t RDCrossTabValueGridDefinition::GetSummaryIndex() const {
  if (!crossTab_) return 0;
  const RDCrossTabDefinition& definition = crossTab_->GetDefinition();
  if (!shown_.isKnown) return summary_ < definition.GetSummaryCount() ? summary_ : 0;
  for (size_t i = 0; i < definition.GetSummaryCount(); ++i)
    if (shown_.summary.Is(definition.GetSummaryField(i))) return i;
  // Another summary of the same field may have taken its place.
  if (shown_.ofField.Is(definition.GetSummarizedField(summary_))) return summary_;
  for (size_t i = 0; i < definition.GetSummaryCount(); ++i)
    if (shown_.ofField.Is(definition.GetSummarizedField(i))) return i;
  return 0;
}

// When the cross-tab has lost the summary, the first one takes its place, now as after saving. One that it
// did not have yet may have come.
RDFieldDefinition* RDCrossTabValueGridDefinition::GetSummarizedField() const {
  if (!crossTab_) return nullptr;
  return crossTab_->GetDefinition().GetSummaryField(shown_.isKnown ? GetSummaryIndex() : summary_);
}

void RDCrossTabValueGridDefinition::SetSummaryIndex(size_t summary) {
  summary_ = summary;
  if (!crossTab_) return;
  const RDCrossTabDefinition& definition = crossTab_->GetDefinition();
  shown_.summary.Set(definition.GetSummaryField(summary));
  shown_.ofField.Set(definition.GetSummarizedField(summary));
  shown_.isKnown = bool(shown_.summary);
}

void RDCrossTabValueGridDefinition::GetUsedFields(FieldCollector& fields, FieldWalk walk) const {
  if (crossTab_) crossTab_->GetUsedFields(fields, walk);
}

// ---- Stored forms

// If the cross-tab is not there under its number, the last one serves, but not for one that goes later. It
// stays with the summary that it shows, wherever that stands by now.
ErrorCode RDCrossTabValueGridDefinition::ResolveAfterLoad() {
  if (std::exchange(bound_, false) && !crossTab_) {
    const auto& crossTabs = report_.GetCrossTabs();
    if (crossTabs.empty()) return QMSetError(error::notSupported);
    RDReportObject* found = FindCrossTab(report_, gridNumber_);
    SetCrossTabObject(dynamic_cast<RDCrossTabObject*>(found ? found : crossTabs.back()));
  }
  SetSummaryIndex(shown_.isKnown ? GetSummaryIndex() : summary_);
  return 0;
}

RDCrossTabValueGridDefinition::Stored RDCrossTabValueGridDefinition::toStored() const {
  return {crossTab_ ? crossTab_->GetGridNumber() : uint8_t(0), layout_, uint16_t(GetSummaryIndex()),
          subdivided_, crossTab_ != nullptr};
}

void RDCrossTabValueGridDefinition::takeStored(const Stored& stored) {
  gridNumber_ = stored.number;
  layout_ = stored.layout;
  summary_ = stored.summary;
  subdivided_ = stored.subdivided;
  bound_ = stored.bound;
}

ErrorCode RDCrossTabValueGridDefinition::SaveTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, true);
  Stored stored = toStored();
  if (auto e = Transfer(sink, stored, kCrossTabGridForm)) return e;
  return writeEmptyRecord(stream, kCrossTabGridEnd, 4);
}

ErrorCode RDCrossTabValueGridDefinition::LoadTSLVBody(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  Stored stored;
  if (auto e = TransferFields(sink, stored, kCrossTabGridSteps)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  takeStored(stored);
  return readEndMark(stream, kCrossTabGridEnd);
}

ErrorCode RDCrossTabValueGridDefinition::StoreToArchive(QMArchive& archive) {
  FieldSink sink(archive);
  Stored stored = toStored();
  return TransferFields(sink, stored, kCrossTabGridSteps);
}

ErrorCode RDCrossTabValueGridDefinition::LoadFromArchive(QMArchive& archive) {
  FieldSink sink(archive);
  Stored stored;
  if (auto e = TransferFields(sink, stored, kCrossTabGridSteps)) return e;
  takeStored(stored);
  return ResolveAfterLoad();
}

}  // namespace vr
