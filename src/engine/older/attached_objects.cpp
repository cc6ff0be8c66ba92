// Pictures, objects of other programs, binary fields and charts.
//
//   object         0x101B header, then what its kind needs
//   picture        0x101C  size (32 bits at 4), chunks (at 8)    0x101D name     {0x101E chunk}
//   OLE object     0x1020  its storage in the file               0x102B frame
//   binary field   0x1038  size (32 bits at 0), chunks (at 8), place in the saved records
//                                                                field           {0x1021 chunk}
//   chart          0x103A  charts.cpp
#include "engine/older/converter.h"
#include "engine/older/next_record.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_definition.h"
#include "report/objects/blob_object.h"
#include "report/objects/object_format.h"
#include "report/objects/ole_object.h"

namespace vr {
namespace {

// Right and bottom are unsigned while left and top are signed, so the far edges can reach 65535
// and the near ones can be negative. The crops and the natural size are signed too.
struct ObjectHeader {
  bool suppress = false;
  int16_t naturalWidth = 0, naturalHeight = 0;
  int16_t cropLeft = 0, cropTop = 0, cropRight = 0, cropBottom = 0;
  int16_t left = 0, top = 0;
  uint16_t right = 0, bottom = 0;

  // What lies to the left of the section or above it is cut off.
  Rect place() const {
    // Widening to 32 bits lets the signed and the unsigned edges be compared. With left -200 and
    // right 1000 the object runs from 0 to 1000: the edge at the right stays where it was and the
    // width shrinks.
    const int32_t x = std::max<int32_t>(left, 0), y = std::max<int32_t>(top, 0);
    // A far edge that lies before the near one is moved onto it, so the size can be zero but not
    // negative: left 100 and right 50 give 100 to 100.
    return {x, y, std::max<int32_t>(x, right), std::max<int32_t>(y, bottom)};
  }
};
constexpr StoredFields kObjectHeader{
    {30},
    {storedAt<&ObjectHeader::suppress>(2), storedAt<&ObjectHeader::naturalWidth>(6),
     storedAt<&ObjectHeader::naturalHeight>(8), storedAt<&ObjectHeader::cropLeft>(14),
     storedAt<&ObjectHeader::cropTop>(16), storedAt<&ObjectHeader::cropRight>(18),
     storedAt<&ObjectHeader::cropBottom>(20), storedAt<&ObjectHeader::left>(22),
     storedAt<&ObjectHeader::top>(24), storedAt<&ObjectHeader::right>(26),
     storedAt<&ObjectHeader::bottom>(28)}};

struct Picture {
  uint32_t size = 0;
  uint16_t chunks = 0;
};
constexpr StoredFields kPicture{{10}, {storedAt<&Picture::size>(4), storedAt<&Picture::chunks>(8)}};

// Column and position together tell readFieldRecord which field the object shows. Size and chunks
// describe the picture that was saved with it.
struct BinaryField {
  uint32_t size = 0;
  uint16_t chunks = 0, column = 0, position = 0;
};
constexpr StoredFields kBinaryField{
    {14},
    {storedAt<&BinaryField::size>(0), storedAt<&BinaryField::chunks>(8), storedAt<&BinaryField::column>(10),
     storedAt<&BinaryField::position>(12)}};

// All chunks but the last have this length.
constexpr uint32_t kChunkLength = 32767;

// Joins the records of one tag into bytes, which must be empty at the call because its length
// serves as the progress counter. After an error it may hold a part of the data.
ErrorCode readChunks(QMTLVFile& stream, uint16_t tag, uint32_t size, uint16_t chunks, std::string& bytes) {
  // The count must be the size divided by the chunk length, rounded up: 70000 bytes need 3 chunks,
  // of 32767, 32767 and 4466. Size 0 needs none, and then no record is read. The sum is done in 64
  // bits because a size near the 32-bit limit would wrap.
  if (chunks != (uint64_t(size) + kChunkLength - 1) / kChunkLength)
    return QMSetError(error::invalidTlvRecord);
  while (bytes.size() < size) {
    const size_t length = std::min<size_t>(kChunkLength, size - bytes.size());
    std::string chunk;
    if (auto e = older::readRecord(stream, tag, chunk)) return e;
    // A chunk that is too short is an error, but of a longer one only the expected bytes are
    // taken, so the result has exactly the stored size.
    if (chunk.size() < length) return QMSetError(error::invalidTlvRecord);
    bytes.append(chunk, 0, length);
  }
  return 0;
}

bool isAttached(const RDReportObject& object) {
  return object.IsChartObject() || object.IsOleObject() || object.IsBlobFieldObject();
}

}  // namespace

// Reads count objects and puts each into the section as soon as it is complete. If a later one
// fails, the earlier ones stay in the section.
ErrorCode RDLegacyReportConverter::ReadAttachedObjects(QMTLVFile& stream, uint16_t count,
                                                       RDSection& section) {
  static constexpr struct {
    uint16_t tag;
    ErrorCode (RDLegacyReportConverter::*read)(QMTLVFile&, std::string_view description, RDSection&,
                                               std::unique_ptr<RDGraphicObject>&);
  } kKinds[] = {
      {older::kPicture, &RDLegacyReportConverter::ReadPicture},
      {older::kOleObject, &RDLegacyReportConverter::ReadOleObject},
      {older::kBinaryField, &RDLegacyReportConverter::ReadBinaryField},
      {older::kChart, &RDLegacyReportConverter::ReadChart},
  };
  for (; count > 0; --count) {
    ObjectHeader header;
    uint16_t kind = 0;
    std::string description;
    std::unique_ptr<RDGraphicObject> object;
    if (auto e = kObjectHeader.read(stream, older::kObjectHeader, header)) return e;
    // The tag is taken as it comes, since it alone tells which reader has to go on with the
    // records that follow.
    if (auto e = stream.ReadRecord(kind, description)) return e;
    for (const auto& row : kKinds)
      if (row.tag == kind)
        if (auto e = (this->*row.read)(stream, description, section, object)) return e;
    if (!object) continue;  // an object of another kind, which is left out

    Size natural{header.naturalWidth, header.naturalHeight};
    // If either measure is missing, both are replaced: by the object's own natural size, or
    // failing that by the size of its place, which amounts to no scaling before cropping.
    if (natural.cx <= 0 || natural.cy <= 0)
      natural = object->GetNaturalSize().value_or(header.place().size());
    object->RestorePictureGeometry(
        natural, {header.cropLeft, header.cropTop, header.cropRight, header.cropBottom}, header.place());
    if (header.suppress) {
      RDReportObjectFormat format = *object->GetObjectFormat();
      format.edit().shown = false;
      if (auto e = object->SetObjectFormat(format)) return e;
    }
    // Attached objects are drawn before the section's texts and fields, and so lie behind them.
    const auto& objects = section.GetObjects();
    // The new object goes after the attached ones at the front, which keeps the order of the file.
    // In a section with a chart and two texts it gets index 1.
    const auto behind = std::ranges::find_if_not(objects, [](auto& one) { return isAttached(*one); });
    section.InsertObject(std::move(object), int32_t(behind - objects.begin()));
    // The height only grows here, so that the section reaches down to the object's lower edge.
    section.SetHeight(std::max(section.GetHeight(), header.place().bottom));
  }
  return 0;
}

ErrorCode RDLegacyReportConverter::ReadPicture(QMTLVFile& stream, std::string_view description,
                                               RDSection& section, std::unique_ptr<RDGraphicObject>& object) {
  Picture stored;
  std::string name, bitmap;
  if (auto e = kPicture.read(description, stored)) return e;
  // The name is not used, but its record must be read to get to the chunks.
  if (auto e = older::readRecord(stream, older::kPictureName, name)) return e;
  if (auto e = readChunks(stream, older::kPictureChunk, stored.size, stored.chunks, bitmap)) return e;
  OwnedOleItem item(new RDOleItem(document_));
  if (!item->CreateStaticFromDib(std::move(bitmap))) return QMSetError(error::invalidTlvRecord);
  // The object is set only when all has succeeded, as in the other readers. The caller takes a
  // null one as nothing to insert.
  object = std::make_unique<RDOleObject>(&section, std::move(item));
  return 0;
}

// The object is copied into the report. The file keeps its own.
ErrorCode RDLegacyReportConverter::ReadOleObject(QMTLVFile& stream, std::string_view description,
                                                 RDSection& section,
                                                 std::unique_ptr<RDGraphicObject>& object) {
  std::string frame;
  if (auto e = older::readRecord(stream, older::kOleObjectFrame, frame)) return e;
  if (!storage_) return QMSetError(error::invalidTlvRecord);  // a plain file has no storages
  ComPtr<IStorage> source;
  // The description holds the name of the storage. OLE opens a storage within another one only
  // with exclusive sharing.
  const HRESULT status =
      storage_->OpenStorage(older::textOf(description), STGM_READ | STGM_SHARE_EXCLUSIVE, source);
  if (failed(status)) return QMSetError(QMErrorFromStgError(status));
  OwnedOleItem item(new RDOleItem(document_));
  if (!item->LoadFromStorage(*source)) return QMSetError(error::invalidTlvRecord);
  object = std::make_unique<RDOleObject>(&section, std::move(item));
  return 0;
}

ErrorCode RDLegacyReportConverter::ReadBinaryField(QMTLVFile& stream, std::string_view description,
                                                   RDSection& section,
                                                   std::unique_ptr<RDGraphicObject>& object) {
  BinaryField stored;
  RDFieldDefinition* field = nullptr;
  std::string name, picture;
  if (auto e = kBinaryField.read(description, stored)) return e;
  if (auto e = readFieldRecord(stream, {stored.column, stored.position}, field, name)) return e;
  // The reference must lead to a field of the database; a formula, for example, is refused.
  if (!field || !field->IsDatabaseField()) return QMSetError(error::invalidTlvRecord);
  if (auto e = readChunks(stream, older::kBinaryFieldChunk, stored.size, stored.chunks, picture)) return e;
  auto made = std::make_unique<RDBlobFieldObject>(&section, field);
  // With a stored size of 0 the object is still made, for its field, but gets no picture.
  if (!picture.empty()) made->SetPictureData(makeBlock(picture));
  object = std::move(made);
  return 0;
}

}  // namespace vr
