#include "charts/data/analysis_object.h"

#include "charts/data/cross_tab_value_grid.h"
#include "charts/data/group_value_grid.h"
#include "charts/data/standard_value_grid.h"
#include "charts/values/drawings.h"
#include "engine/grids/object/cross_tab_object.h"
#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/hints.h"
#include "report/objects/home_report.h"
#include "report/objects/object_records.h"
#include "report/sources/data_source_manager.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint16_t kAnalysisObjectTag = 179;

bool hasData(const RDAreaPair& pair) {
  return pair.GetKind() == AreaKind::Report || pair.GetKind() == AreaKind::Group;
}

DSDataSourceManager* sourcesOf(const RDReportObject& object) {
  const RDReportDefinition* report = object.GetReportDefinition();
  return report && report->GetDocument() ? report->GetDocument()->GetDataSourceManager() : nullptr;
}

ErrorCode refuseForeign() {
  QMMessageBoxIds(textId::plainErrorCaption, textId::chartFromOtherReport, MB_OK | MB_ICONEXCLAMATION);
  return QMSetError(error::userCancelled);
}

template <class F>
void forEachStore(const RDReportObject& object, F&& visit) {
  if (DSDataSourceManager* sources = sourcesOf(object))
    for (DrawingStore* store : sources->GetDrawingStores()) visit(*store);
}

}  // namespace

RDAnalysisObject::RDAnalysisObject(RDSection* section, Ref<RDAnalysisObjectDefinition> definition)
    : RDGraphicObject(section), definition_(std::move(definition)) {}

RDAnalysisObject::~RDAnalysisObject() {
  forEachStore(*this, [&](DrawingStore& store) { store.Discard(*this); });
  follow(nullptr);
}

void RDAnalysisObject::SetDefinition(Ref<RDAnalysisObjectDefinition> definition) {
  definition_ = std::move(definition);
}

RDValueGridDefinitionBase* RDAnalysisObject::GetValueGridDefinition() const {
  return definition_ ? definition_->GetValueGridDefinition() : nullptr;
}

// ---- Where it stands

void RDAnalysisObject::follow(RDAreaPair* pair) {
  if (placement_) placement_->RemoveDependent(this);
  placement_ = pair;
  if (placement_) placement_->AddDependent(this);
}

// Outside of these areas the grid keeps its conditions, for when the object comes back.
void RDAnalysisObject::placeIn(RDSection* section) {
  RDAreaPair* pair = section ? section->GetAreaPair() : nullptr;
  follow(pair && hasData(*pair) ? pair : nullptr);
  if (RDValueGridDefinitionBase* grid = GetValueGridDefinition(); grid && placement_)
    grid->SetPlacement(placement_);
}

std::optional<uint16_t> RDAnalysisObject::GetPlacementLevel() const {
  if (!placement_) return {};
  return uint16_t(placement_->GetGroupNumber());
}

ErrorCode RDAnalysisObject::SetSection(RDSection* section) {
  placeIn(section);
  return RDGraphicObject::SetSection(section);
}

void RDAnalysisObject::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) {
  if (source != placement_) return RDGraphicObject::OnDependencyChanged(source, hint, value);
  RDValueGridDefinitionBase* grid = GetValueGridDefinition();
  if (hint == HintDeleted) follow(nullptr);
  if (grid && (hint == HintDeleted || hint == HintGroupNumberChanged)) grid->SetPlacement(placement_);
}

ErrorCode RDAnalysisObject::UpdateAfterChange() {
  placeIn(GetSection());
  return definition_ ? definition_->ResolveAfterLoad() : 0;
}

// ---- What it shows

bool RDAnalysisObject::CanFormatInSection() const {
  const RDSection* section = GetSection();
  const RDValueGridDefinitionBase* grid = GetValueGridDefinition();
  return (section && section->IsHeader()) || !grid || grid->GathersDataWhileReading();
}

void RDAnalysisObject::GetUsedFields(FieldCollector& fields, FieldWalk walk) const {
  RDGraphicObject::GetUsedFields(fields, walk);
  if (definition_) definition_->GetUsedFields(fields, walk);
}

// The values that it draws: what a summary gives, or the field itself where that is not summarized.
std::vector<RDFieldDefinition*> RDAnalysisObject::GetNumericConditionFields() const {
  std::vector<RDFieldDefinition*> values;
  const auto* grid = dynamic_cast<const RDStandardValueGridDefinition*>(GetValueGridDefinition());
  for (size_t i = 0; grid && i < grid->GetSummaryCount(); ++i)
    if (RDSummaryFieldDefinition* summary = grid->GetSummaryField(i))
      values.push_back(grid->IsSummarized(i) ? summary : summary->GetSummarizedField());
  std::erase(values, nullptr);
  return values;
}

void RDAnalysisObject::CollectValueGridFields(FieldCollector& fields) const {
  if (const RDValueGridDefinitionBase* grid = GetValueGridDefinition())
    grid->CollectOrderFormulas(fields, false);
}

const RDReportObject* RDAnalysisObject::GetShownGrid() const {
  const RDValueGridDefinitionBase* grid = GetValueGridDefinition();
  return grid ? grid->GetShownGrid() : nullptr;
}

std::vector<int16_t> RDAnalysisObject::GetPercentageLevels() const {
  const auto* grid = dynamic_cast<const RDGroupValueGridDefinition*>(GetValueGridDefinition());
  return grid ? grid->GetPercentageLevels() : AnalysisContents::GetPercentageLevels();
}

void RDAnalysisObject::SetPercentageLevels(const std::vector<int16_t>& levels) {
  if (auto* grid = dynamic_cast<RDGroupValueGridDefinition*>(GetValueGridDefinition()))
    grid->SetPercentageLevels(levels);
}

// Only the base class's part of the definition, which is the data. The style of the chart or map stays out.
ErrorCode RDAnalysisObject::StoreData(QMArchive& archive) const {
  if (!definition_) return QMSetError(error::notSupported);
  if (auto e = definition_->RDAnalysisObjectDefinition::StoreToArchive(archive)) return e;
  const std::vector<int16_t> percentageLevels = GetPercentageLevels();
  if (auto e = archive.WriteWord(uint16_t(percentageLevels.size()))) return e;
  for (int16_t level : percentageLevels)
    if (auto e = archive.WriteShort(level)) return e;
  return 0;
}

ErrorCode RDAnalysisObject::LoadData(QMArchive& archive) {
  if (!definition_) return QMSetError(error::notSupported);
  if (auto e = definition_->RDAnalysisObjectDefinition::LoadFromArchive(archive, GetSection())) return e;
  uint16_t count = 0;
  if (auto e = archive.ReadWord(count)) return e;
  std::vector<int16_t> percentageLevels(count);
  for (int16_t& level : percentageLevels)
    if (auto e = archive.ReadShort(level)) return e;
  SetPercentageLevels(percentageLevels);
  placeIn(GetSection());
  return DiscardValues();
}

int32_t RDAnalysisObject::GetDataKind() const {
  return definition_ ? int32_t(definition_->GetDataKind().value_or(ValueGridKind::Detail)) : 0;
}

RDReportObject::AnalysisData RDAnalysisObject::GetAnalysisData() const {
  return {uint16_t(GetDataKind()), GetPlacementLevel().value_or(kNoIndex)};
}

// Writes the kind of the data into a formatted page.
ErrorCode RDAnalysisObject::writeDataKind(QMTSLVStream& stream) const {
  constexpr std::pair<ValueGridKind, uint8_t> kBits[] = {{ValueGridKind::Group, 1},
                                                         {ValueGridKind::CrossTab, 2},
                                                         {ValueGridKind::Detail, 4},
                                                         {ValueGridKind::Olap, 8}};
  for (const auto& [kind, bit] : kBits)
    if (HasData(kind)) return stream.WriteByte(bit);
  return stream.WriteByte(0);
}

ErrorCode RDAnalysisObject::WriteBounds(QMTSLVStream& stream) {
  return writeBoundsRecord(stream, [&] {
    if (auto e = writeDataKind(stream)) return e;
    return writeNameInPage(stream);
  });
}

// ---- The drawings

bool RDAnalysisObject::RemoveField(const RDFieldDefinition* field) {
  RDValueGridDefinitionBase* grid = GetValueGridDefinition();
  return grid && grid->RemoveField(field) && !DiscardValues();
}

ErrorCode RDAnalysisObject::DiscardValues() {
  forEachStore(*this, [&](DrawingStore& store) { store.Refresh(*this); });
  return 0;
}

// The values are kept group by group, so when the report's groups change, they are gathered anew too.
ErrorCode RDAnalysisObject::DiscardLayout() {
  return DiscardValues();
}

ErrorCode RDAnalysisObject::SaveInstances(QMArchive& archive) const {
  DSDataSourceManager* sources = sourcesOf(*this);
  return sources ? sources->GetObjectInstanceManager().SaveOfObject(archive, *this)
                 : QMSetError(error::notSupported);
}

ErrorCode RDAnalysisObject::LoadInstances(QMArchive& archive) {
  DSDataSourceManager* sources = sourcesOf(*this);
  return sources ? sources->GetObjectInstanceManager().LoadOfObject(archive, *this)
                 : QMSetError(error::notSupported);
}

// ---- Records

ErrorCode RDAnalysisObject::SaveFields(QMTSLVStream& stream) {
  if (auto e = stream.BeginRecord(kAnalysisObjectTag, kRecordVersion, 1)) return e;
  if (auto e = RDGraphicObject::SaveFields(stream)) return e;
  if (auto e = stream.EndRecord()) return e;
  return stream.WriteCompactSize(naturalSize_);
}

ErrorCode RDAnalysisObject::LoadFromStream(QMTSLVStream& stream) {
  if (auto e = enterRecord(stream, kAnalysisObjectTag)) return e;
  if (auto e = RDGraphicObject::LoadFromStream(stream)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  return stream.ReadCompactSize(naturalSize_);
}

ErrorCode RDAnalysisObject::SaveParts(QMTSLVStream& stream) {
  if (auto e = RDGraphicObject::SaveParts(stream)) return e;
  return definition_ ? definition_->SaveTSLV(stream) : 0;
}

ErrorCode RDAnalysisObject::LoadParts(QMTSLVStream& stream, RDSection* section) {
  if (auto e = RDGraphicObject::LoadParts(stream, section)) return e;
  const Ref<RDAnalysisObjectDefinition> read = makeDefinition(definitionOf(stream));
  uint16_t version = kRecordVersion;
  uint32_t length;
  const ErrorCode missing = stream.FindRecord(read->GetFirstTag(), version, kind().endTag, length);
  if (missing == error::recordNotFound) return 0;
  if (missing) return missing;
  if (auto e = read->LoadTSLVBody(stream)) return e;
  SetDefinition(read);
  placeIn(section);
  return 0;
}

// ---- Archives

ErrorCode RDAnalysisObject::StoreToArchive(QMArchive& archive) {
  if (!definition_) return QMSetError(error::notSupported);
  if (auto e = RDGraphicObject::StoreToArchive(archive)) return e;
  if (auto e = definition_->StoreToArchive(archive)) return e;
  if (auto e = archive.WriteSize(naturalSize_)) return e;
  if (auto e = SaveInstances(archive)) return e;
  if (auto e = HomeReport(GetReportDefinition() ? GetReportDefinition()->GetDocument() : nullptr)
                   .Transfer(archive))
    return e;
  return archive.WriteWord(definition_->GetSerialId());
}

// The groups and grids that it shows are only in its home report. Data that tell where they come from need
// not be read elsewhere, where some of it would be missing.
ErrorCode RDAnalysisObject::LoadFromArchive(QMArchive& archive, const DataObject* data, RDSection* section) {
  if (data && section && comeFromOther(*data, *section->GetReportDefinition())) return refuseForeign();
  if (auto e = RDGraphicObject::LoadFromArchive(archive, data, section)) return e;
  RDReportDefinition* report = GetReportDefinition();
  const Ref<RDAnalysisObjectDefinition> read = makeDefinition(report);
  if (auto e = read->LoadFromArchive(archive, section)) return e;
  SetDefinition(read);
  placeIn(section);
  if (auto e = archive.ReadSize(naturalSize_)) return e;
  if (auto e = LoadInstances(archive)) return e;

  HomeReport home;
  if (auto e = home.Transfer(archive)) return e;
  uint16_t serialId;
  if (auto e = archive.ReadWord(serialId)) return e;
  read->SetSerialId(serialId);
  return home.IsSameAs(HomeReport(report->GetDocument())) ? 0 : refuseForeign();
}

}  // namespace vr
