// The stored forms of rows and columns.
#include "engine/grids/grid_group.h"
#include "engine/grids/object/grid_object.h"
#include "framework/objects/archived_class.h"
#include "report/objects/container_ref.h"
#include "report/objects/object_records.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

// Holds a group's values between stream and object. loadRecord fills it completely before touching
// the group, so a transfer that fails halfway changes nothing there.
struct StoredGroup {
  Color colour = kNoColour;
  Size size, header;
  Point position;
  bool takesPartInCells = true;
  uint8_t number = 0;
  bool hasLabel = false, hasTotal = false;
  std::string alias;

  Rect rect() const { return Rect{0, 0, size.cx, size.cy}.moved(position); }
};
// Saving and loading both walk this table, so its order and widths are the stored layout; changing
// either would misread existing records.
constexpr Step<StoredGroup> kGroupSteps[] = {
    field<&StoredGroup::colour>(As::DWord),
    field<&StoredGroup::size>(As::CompactLong),
    field<&StoredGroup::position>(As::CompactLong),
    field<&StoredGroup::header>(As::Long),
    field<&StoredGroup::takesPartInCells>(As::Short),
    field<&StoredGroup::number>(As::Byte),
    field<&StoredGroup::hasLabel>(As::Short),
    field<&StoredGroup::hasTotal>(As::Short),
    field<&StoredGroup::alias>(As::Text, {.group = 1}),  // A record may end before the alias.
};
constexpr RecordForm<StoredGroup> kGroupForm{203, kRecordVersion, 1, kGroupSteps};

constexpr PerAxis<uint16_t> kSideTag{205, 204};
constexpr uint16_t kNumberStream = 1290;  // beside the archives of older reports

// Stored colours may carry anything in their top byte, which holds no red, green or blue.
Color colourOf(Color stored) {
  // The mark for no colour must pass unmasked to be recognised later. Any other value loses its
  // top byte: 0x02336699 becomes 0x336699.
  return stored == kNoColour ? stored : Color(uint32_t(stored) & 0xFFFFFF);
}

}  // namespace

// ---- Records

ErrorCode RDGridGroup::SaveTSLV(QMTSLVStream& stream) {
  // Both flags come from the objects that exist now: hasLabel_ and hasTotal_ tell what was last
  // read, and RemoveLabel, for one, leaves them alone.
  StoredGroup group{GetFillColour(),   rect_.size(),      header, rect_.topLeft(), takesPartInCells, number_,
                    label_ != nullptr, total_ != nullptr, alias_};
  FieldSink sink(stream, true);
  if (auto e = stream.BeginRecord(kSideTag[axis_], kRecordVersion, 1)) return e;
  if (auto e = Transfer(sink, group, kGroupForm)) return e;
  return stream.EndRecord();
}

// Keeps the two flags in members because the objects come later in the stream, after the
// condition, where loadParts asks whether to expect them.
ErrorCode RDGridGroup::loadRecord(QMTSLVStream& stream) {
  StoredGroup group;
  FieldSink sink(stream, false);
  if (auto e = enterRecord(stream, kSideTag[axis_])) return e;
  if (auto e = Transfer(sink, group, kGroupForm)) return e;
  colour = colourOf(group.colour);
  rect_ = group.rect();
  header = group.header;
  takesPartInCells = group.takesPartInCells;
  number_ = group.number;
  hasLabel_ = group.hasLabel;
  hasTotal_ = group.hasTotal;
  alias_ = std::move(group.alias);
  return stream.EndReadRecord();
}

// The definition must be known by now, as label and total are built for its grid object. The order
// is that of SaveRecords.
ErrorCode RDGridGroup::loadParts(QMTSLVStream& stream) {
  RDGridObject& grid = definition_->GetGridObject();
  if (auto e = condition_->LoadTSLV(stream)) return e;
  if (hasLabel_)
    if (auto e = RDFieldObjectInCrossTab::Create(stream, grid, label_)) return e;
  if (!hasTotal_) return 0;
  return guarded([&] {
    total_ = std::make_unique<RDTextObjectInCrossTab>();
    return total_->LoadRecordsInCrossTab(stream, grid);
  });
}

ErrorCode RDGridGroup::SaveRecords(QMTSLVStream& stream, KindTags tags) {
  if (auto e = stream.BeginRecord(tags.record, kRecordVersion, 1)) return e;
  // The qualified name matters: a plain SaveTSLV would be the virtual call, which for a cross-tab
  // group comes back to SaveRecords without end.
  if (auto e = RDGridGroup::SaveTSLV(stream)) return e;
  // Condition, label and total follow the kind's record rather than lie inside it; the end mark
  // closes the group.
  if (auto e = stream.EndRecord()) return e;
  if (auto e = condition_->SaveTSLV(stream)) return e;
  if (auto e = label_ ? label_->SaveTSLV(stream) : 0) return e;
  if (auto e = total_ ? total_->SaveTSLV(stream) : 0) return e;
  return writeEndMark(stream, tags.end);
}

// Mirrors SaveRecords step by step. A cross-tab row reads 210 with 205 inside, closes 205 in
// loadRecord and 210 here, then takes the parts up to 211.
ErrorCode RDGridGroup::LoadRecords(QMTSLVStream& stream, KindTags tags) {
  if (auto e = enterRecord(stream, tags.record)) return e;
  if (auto e = loadRecord(stream)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  if (auto e = loadParts(stream)) return e;
  return readEndMark(stream, tags.end);
}

ErrorCode RDCrossTabGroup::SaveTSLV(QMTSLVStream& stream) {
  return SaveRecords(stream, IsRow() ? kRowTags : kColumnTags);
}

ErrorCode RDCrossTabGroup::LoadTSLV(QMTSLVStream& stream) {
  return LoadRecords(stream, IsRow() ? kRowTags : kColumnTags);
}

// ---- Undo and the clipboard

ErrorCode RDGridGroup::StoreToArchive(QMArchive& archive) const {
  // LoadFromArchive must read in exactly this order, since the values are known by their place
  // alone. The group number and the list of cells are not stored here.
  if (auto e = archive.WriteDWord(uint32_t(GetFillColour()))) return e;
  if (auto e = archive.WriteSize(rect_.size())) return e;
  if (auto e = archive.WritePoint(rect_.topLeft())) return e;
  if (auto e = condition_->StoreToArchive(archive)) return e;
  for (RDReportObject* object :
       {static_cast<RDReportObject*>(label_.get()), static_cast<RDReportObject*>(total_.get())}) {
    if (auto e = archive.WriteBool(object != nullptr)) return e;
    if (auto e = object ? StoreObjectInGrid(archive, *object) : 0) return e;
  }
  if (auto e = archive.WriteSize(header)) return e;
  if (auto e = archive.WriteBool(takesPartInCells)) return e;
  return archive.WriteString(alias_);
}

ErrorCode RDGridGroup::LoadFromArchive(QMArchive& archive, RDSection* section) {
  StoredGroup group;
  uint32_t storedColour = 0;
  uint16_t flag = 0;
  if (auto e = archive.ReadDWord(storedColour)) return e;
  if (auto e = archive.ReadSize(group.size)) return e;
  if (auto e = archive.ReadPoint(group.position)) return e;
  colour = colourOf(Color(storedColour));
  rect_ = group.rect();
  if (auto e = condition_->LoadFromArchive(archive, section, *this)) return e;
  if (auto e = archive.ReadWord(flag)) return e;
  // A flag of 0 leaves the present label as it is; the same goes for the total below.
  if (auto e = flag ? loadLabelLook(archive, section) : 0) return e;
  if (auto e = archive.ReadWord(flag)) return e;
  if (auto e = flag ? loadTotal(archive, section) : 0) return e;
  if (auto e = archive.ReadSize(header)) return e;
  if (auto e = archive.ReadWord(flag)) return e;  // takesPartInCells, which all groups of a cross-tab do
  return archive.ReadString(alias_);
}

// Without a label the look is read into a throwaway object: its bytes must be consumed, or the
// next flag would be read from the middle of them.
ErrorCode RDGridGroup::loadLabelLook(QMArchive& archive, RDSection* section) {
  if (label_) return LoadLookInGrid(archive, nullptr, section, *label_);
  RDFieldObjectInCrossTab unused;
  return LoadLookInGrid(archive, nullptr, section, unused);
}

// The new total stays local until object, offset and size have all been read, so an error on the
// way keeps the former total_.
ErrorCode RDGridGroup::loadTotal(QMArchive& archive, RDSection* section) {
  std::unique_ptr<RDTextObjectInCrossTab> total;
  Point offset;
  Size size;
  if (auto e = CreateArchived(archive, total)) return e;
  if (auto e = total->LoadFromArchive(archive, nullptr, section)) return e;
  if (auto e = archive.ReadPoint(offset)) return e;
  if (auto e = archive.ReadSize(size)) return e;
  return guarded([&] {
    total->SetContainerRef(std::make_unique<RDGridObjectContainerRef>(&definition_->GetGridObject(), offset));
    total->SetWidth(size.cx);
    total->SetHeight(size.cy);
    total_ = std::move(total);
  });
}

// ---- Older reports

ErrorCode RDGridGroup::SerializeEx(QMArchive& archive) {
  // Here the label comes before the condition, unlike in the other forms. The grid object comes
  // near the end, so the steps before it must not rely on definition_.
  StoredGroup group;
  int32_t storedColour = 0, count = 0;
  if (auto e = beginOlderForm(archive)) return e;
  if (auto e = archive.ReadLong(storedColour)) return e;
  if (auto e = archive.ReadSize(group.size)) return e;
  if (auto e = archive.ReadPoint(group.position)) return e;
  colour = colourOf(Color(storedColour));
  rect_ = group.rect();
  if (auto e = archive.ReadLong(count)) return e;
  for (; count > 0; --count) {
    RDGridCell* cell = nullptr;
    if (auto e = archive.ReadObjectReference(cell)) return e;
    if (auto e = guarded([&] { cells_.push_back(cell); })) return e;
  }
  if (auto e = archive.ReadObject(label_)) return e;
  if (auto e = readArchivedCondition(archive)) return e;
  if (auto e = archive.ReadObject(total_)) return e;
  // Must come after the total: a cross-tab derives its header from it.
  if (auto e = readArchivedHeader(archive)) return e;

  RDGridObject* grid = nullptr;
  if (auto e = archive.ReadBorrowedObject(grid)) return e;
  if (!grid) return QMSetError(error::notSupported);
  definition_ = &grid->GetDefinition();
  // Group numbers travel in a stream of their own. Where there is none, number_ keeps the value it
  // had.
  QMArchive* numbers = archive.GetSlipStream(kNumberStream);
  return numbers ? numbers->ReadByte(number_) : 0;
}

ErrorCode RDGridGroup::readArchivedCondition(QMArchive& archive) {
  return condition_->SerializeEx(archive);
}

ErrorCode RDGridGroup::readArchivedHeader(QMArchive& archive) {
  uint16_t takesPart = 0;
  if (auto e = archive.ReadSize(header)) return e;
  if (auto e = archive.ReadWord(takesPart)) return e;
  takesPartInCells = takesPart;
  return 0;
}

// Just the options were stored for a cross-tab group, so they are read straight into its condition
// and then marked as attached.
ErrorCode RDCrossTabGroup::readArchivedCondition(QMArchive& archive) {
  RDGroupOptions& options = static_cast<RDCrossTabGroupCondition&>(GetCondition()).GetGroupOptions();
  if (auto e = options.SerializeEx(archive)) return e;
  options.SetAttached(true);
  return 0;
}

ErrorCode RDCrossTabGroup::readArchivedHeader(QMArchive&) {
  // Reads nothing from the archive: the header is the total's size, or stays as it was without a
  // total, and takesPartInCells keeps its value.
  if (GetTotal()) header = GetTotal()->GetSize();
  return 0;
}

}  // namespace vr
