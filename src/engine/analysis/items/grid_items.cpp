/*
 * Remembers where a cross-tab, chart or map lay and how its data were formed, and tells later
 * whether the object differs. Both kinds of item build on follow(), which registers with the
 * object, so that its deletion clears the pointer, and notes its present area pair and group
 * number. IsChanged compares these with the place of today before it looks at the groups or the
 * snapshot. SaveTSLV turns pointers into indexes of the report; LoadTSLV resolves them, follows
 * the object and then puts the stored pair over the present one.
 */
#include "engine/analysis/items/grid_items.h"

#include "engine/analysis/items/item_records.h"
#include "report/bands/areas.h"
#include "report/bands/bands.h"
#include "report/needs/charts.h"
#include "report/needs/grids.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

constexpr ListTags kGroupTags{25, 26};
constexpr uint16_t kCrossTabEnd = 33, kAnalysisObjectEnd = 81;

// Rows and columns are numbered from 0.
std::vector<const RDGroupOptions*> groupsOf(RDReportObject* crossTab, GroupOwner rowsOrColumns) {
  // A null object, or one without CrossTabContents, gives an empty list. Indexes at which no group
  // is found are skipped.
  std::vector<const RDGroupOptions*> groups;
  auto* contents = dynamic_cast<CrossTabContents*>(crossTab);
  for (size_t i = 0; contents && i < contents->GetGroupCount(); ++i)
    if (const RDGroupOptions* group = contents->FindGroup(rowsOrColumns, uint8_t(i))) groups.push_back(group);
  return groups;
}

ItemList<DSGroupOptionsSnapshot> snapshotsOf(RDReportObject* crossTab, GroupOwner rowsOrColumns) {
  ItemList<DSGroupOptionsSnapshot> snapshots;
  for (const RDGroupOptions* group : groupsOf(crossTab, rowsOrColumns))
    snapshots.push_back(std::make_unique<DSGroupOptionsSnapshot>(*group));
  return snapshots;
}

// The lists must agree in length and order: with two rows before and three now, this answers true
// without comparing a single pair.
bool areGroupsChanged(const ItemList<DSGroupOptionsSnapshot>& snapshots, RDReportObject& crossTab,
                      GroupOwner rowsOrColumns, const ChangedFormulas& changed) {
  auto isSame = [&](auto& snapshot, const RDGroupOptions* group) {
    return !snapshot->IsChanged(*group, changed) && !snapshot->IsTopNChanged(*group) &&
           !snapshot->IsGroupNameFormulaChanged(*group, changed);
  };
  return !std::ranges::equal(snapshots, groupsOf(&crossTab, rowsOrColumns), isSame);
}

std::vector<FieldReference> rankingsOf(RDReportObject* crossTab) {
  std::vector<FieldReference> rankings;
  // The reference cast below cannot fail, because a row is found only in an object that has
  // CrossTabContents, and null has no rows.
  for (const RDGroupOptions* row : groupsOf(crossTab, GroupOwner::Row))
    rankings.emplace_back(nullptr, dynamic_cast<CrossTabContents&>(*crossTab).GetRankingSummary(*row),
                          CountedAs::Nothing);
  return rankings;
}

const RDAreaPair* pairOf(const RDReportObject& object) {
  return object.GetSection() ? object.GetSection()->GetAreaPair() : nullptr;
}

uint16_t groupNumberOf(const RDAreaPair* pair) {
  return pair ? uint16_t(pair->GetGroupNumber()) : kNoIndex;
}

int32_t dataKindOf(const RDReportObject& object) {
  auto* contents = dynamic_cast<const AnalysisContents*>(&object);
  return contents ? contents->GetDataKind() : 0;
}

struct CrossTabHead {
  int16_t object = -1, areaPair = -1;
  uint16_t rows = 0, columns = 0;
};
constexpr Step<CrossTabHead> kCrossTabSteps[] = {
    field<&CrossTabHead::object>(As::Short),
    field<&CrossTabHead::areaPair>(As::Short),
    field<&CrossTabHead::rows>(As::Word),
    field<&CrossTabHead::columns>(As::Word),
};
constexpr RecordForm<CrossTabHead> kCrossTabForm{32, kSourceRecordVersion, 1, kCrossTabSteps};

struct AnalysisObjectHead {
  uint16_t groupNumber = 0;
  bool stringConditions = false;
  int32_t dataKind = 0;
  uint16_t section = kNoIndex, object = kNoIndex, areaPair = kNoIndex;
  uint16_t snapshotKind = 0;
};
constexpr Step<AnalysisObjectHead> kAnalysisObjectSteps[] = {
    field<&AnalysisObjectHead::groupNumber>(As::Word),
    field<&AnalysisObjectHead::stringConditions>(As::Short),
    field<&AnalysisObjectHead::dataKind>(As::Compact),
    field<&AnalysisObjectHead::section>(As::Word),
    field<&AnalysisObjectHead::object>(As::Word),
    field<&AnalysisObjectHead::areaPair>(As::Word),
    field<&AnalysisObjectHead::snapshotKind>(As::Compact),
};
constexpr RecordForm<AnalysisObjectHead> kAnalysisObjectForm{80, kSourceRecordVersion, 1,
                                                             kAnalysisObjectSteps};

}  // namespace

void DSPlacedObjectItem::follow(RDReportObject* object) {
  // The old object must be left before object_ is overwritten, or it would keep a dependent that
  // no longer follows it. Null leaves no pair, and kNoIndex as the group number.
  if (object_) object_->RemoveDependent(this);
  object_ = object;
  areaPair_ = object ? pairOf(*object) : nullptr;
  groupNumber_ = groupNumberOf(areaPair_);
  if (object_) object_->AddDependent(this);
}

void DSPlacedObjectItem::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  if (hint == HintDeleted && source == object_) follow(nullptr);
}

// ---- Cross-tabs

DSCrossTabAssociationItem::DSCrossTabAssociationItem(RDReportObject* crossTab)
    : rows_(snapshotsOf(crossTab, GroupOwner::Row)),
      columns_(snapshotsOf(crossTab, GroupOwner::Column)),
      rankings_(rankingsOf(crossTab)) {
  follow(crossTab);
}

bool DSCrossTabAssociationItem::IsChanged(RDReportObject& crossTab, const ChangedFormulas& changed) const {
  const RDAreaPair* pair = pairOf(crossTab);
  // The old pair is compared by address only, as it may have gone. The group number is needed
  // beside it: if the same pair moves from group 1 to group 2, the pointers agree and only the
  // numbers differ. Rankings are compared as fields, because a row would still look the same if
  // another summary took that place.
  return areaPair_ != pair || groupNumber_ != groupNumberOf(pair) ||
         areGroupsChanged(columns_, crossTab, GroupOwner::Column, changed) ||
         areGroupsChanged(rows_, crossTab, GroupOwner::Row, changed) ||
         !std::ranges::equal(rankings_, rankingsOf(&crossTab), {}, &FieldReference::get,
                             &FieldReference::get);
}

ErrorCode DSCrossTabAssociationItem::SaveTSLV(QMTSLVStream& stream) {
  const RDReportDefinition* report = definitionOf(stream);
  if (!report) return QMSetError(error::notSupported);
  CrossTabHead head{int16_t(indexIn(report->GetCrossTabs(), object_)),
                    int16_t(report->GetAreaPairIndex(areaPair_)), uint16_t(rows_.size()),
                    uint16_t(columns_.size())};
  if (auto e = writeRecord(stream, head, kCrossTabForm)) return e;
  FieldSink sink(stream, true);
  for (auto* groups : {&rows_, &columns_})
    if (auto e = transferItems(sink, kGroupTags, *groups)) return e;
  return writeMark(stream, kCrossTabEnd);
}

ErrorCode DSCrossTabAssociationItem::LoadTSLV(QMTSLVStream& stream) {
  const RDReportDefinition* report = definitionOf(stream);
  if (!report) return QMSetError(error::notSupported);
  CrossTabHead head;
  if (auto e = readRecord(stream, head, kCrossTabForm, QMTSLVStream::kEndOfContents)) return e;
  // This has to come first: rankingsOf reads object_, and the assignments to areaPair_ and
  // groupNumber_ replace what follow took from the present place. If the cross-tab was stored in
  // pair 4 and now lies in pair 6, areaPair_ becomes pair 4 and IsChanged answers true. Rankings
  // are not stored, so they are those of the report at loading.
  follow(itemAt(report->GetCrossTabs(), head.object));
  rankings_ = rankingsOf(object_);
  areaPair_ = itemAt(report->GetAreaPairs(), head.areaPair);
  groupNumber_ = groupNumberOf(areaPair_);
  FieldSink sink(stream, false);
  for (auto* groups : {&rows_, &columns_})
    if (auto e = transferItems(sink, kGroupTags, *groups)) return e;
  return readMark(stream, kCrossTabEnd, QMTSLVStream::kEndOfContents);
}

ErrorCode DSCrossTabAssociationItem::SerializeEx(QMArchive&) {
  // The inner call runs first, so notSupported is set before the outer error that receives it.
  // Nothing is read from the archive.
  return QMSetError(error::crossTabItemNotLoaded, QMSetError(error::notSupported));
}

// ---- Charts and maps

ErrorCode DSAnalysisObjectAssociationItem::Create(RDReportObject& object,
                                                  std::unique_ptr<DSAnalysisObjectAssociationItem>& item) {
  // A result of 0 does not promise an item, so callers must test for null, which also remains
  // after an error.
  item = nullptr;
  auto made = std::make_unique<DSAnalysisObjectAssociationItem>();
  made->follow(&object);
  made->dataKind_ = dataKindOf(object);
  if (auto e = DSValueGridSnapshot::Create(object, made->snapshot_, made->stringConditions_)) return e;
  if (made->snapshot_) item = std::move(made);
  return 0;
}

DSAnalysisObjectAssociationItem::Difference DSAnalysisObjectAssociationItem::IsChanged(
    RDReportObject& object, const ChangedFormulas& changed) const {
  if (!object_) return {};
  const RDAreaPair* pair = pairOf(object);
  if (areaPair_ != pair || groupNumber_ != groupNumberOf(pair) || dataKind_ != dataKindOf(object))
    return {true, true};
  // Data is examined only when the layout is unchanged, so a change of layout hides one of data.
  const bool layout = snapshot_->IsLayoutChanged(object, changed);
  return {!layout && snapshot_->IsChanged(object, changed), layout};
}

ErrorCode DSAnalysisObjectAssociationItem::DiscardDetails() const {
  auto* contents = dynamic_cast<AnalysisContents*>(object_);
  // Kind 0 shows details, whose values follow the order of the records.
  return contents && contents->GetDataKind() == 0 ? contents->DiscardValues() : 0;
}

ErrorCode DSAnalysisObjectAssociationItem::SaveTSLV(QMTSLVStream& stream) {
  const RDReportDefinition* report = definitionOf(stream);
  // An object is found again by its section and its place there, so an item whose object has gone
  // or lies in no section cannot be stored.
  const RDSection* section = object_ ? object_->GetSection() : nullptr;
  if (!report || !section || !snapshot_) return QMSetError(error::notSupported);
  // A place of -1 becomes 65535 in these unsigned words. On reading, itemAt finds that beyond the
  // end of a shorter list and gives null.
  AnalysisObjectHead head{groupNumber_,
                          stringConditions_,
                          dataKind_,
                          uint16_t(report->GetSectionIndex(section)),
                          uint16_t(section->GetObjects().Find(object_)),
                          uint16_t(report->GetAreaPairIndex(areaPair_)),
                          uint16_t(snapshot_->GetKind())};
  if (auto e = writeRecord(stream, head, kAnalysisObjectForm)) return e;
  if (auto e = snapshot_->SaveTSLV(stream)) return e;
  return writeMark(stream, kAnalysisObjectEnd);
}

ErrorCode DSAnalysisObjectAssociationItem::LoadTSLV(QMTSLVStream& stream) {
  const RDReportDefinition* report = definitionOf(stream);
  if (!report) return QMSetError(error::notSupported);
  AnalysisObjectHead head;
  if (auto e = readRecord(stream, head, kAnalysisObjectForm, QMTSLVStream::kEndOfContents)) return e;
  using Kind = DSValueGridSnapshot::Kind;
  const auto kind = Kind(head.snapshotKind);
  if (kind < Kind::GroupConditions || kind > Kind::OlapGrid) return QMSetError(error::memoryFull);
  const RDSection* section = itemAt(report->GetSections(), head.section);
  RDReportObject* object = section ? itemAt(section->GetObjects(), head.object) : nullptr;
  // Casting null gives null, so this one test covers a section or object index that is out of date
  // and an object of another type. The item is still unaltered at this point.
  if (!dynamic_cast<AnalysisContents*>(object)) return QMSetError(error::unsupportedVersion);

  // follow notes the present place, so the stored values must overwrite it afterwards. The group
  // number comes from the file, whereas a cross-tab works it out from its pair. A chart whose
  // group has gone from 1 to 2 since it was saved is therefore found changed.
  follow(object);
  areaPair_ = itemAt(report->GetAreaPairs(), head.areaPair);
  groupNumber_ = head.groupNumber;
  dataKind_ = head.dataKind;
  stringConditions_ = head.stringConditions;
  if (auto e = DSValueGridSnapshot::Load(stream, *object, kind, snapshot_)) return e;
  return readMark(stream, kAnalysisObjectEnd, QMTSLVStream::kEndOfContents);
}

}  // namespace vr
