/*
 * Keeps a field reference, a sample picture and its natural size, and carries them through
 * drawing, report records, archives and the clipboard. In a report the record holds only the
 * stream number, while the sample's bytes lie in the document's stream of that number, so the
 * number has to be read before the sample can be found. The clipboard form has neither: the sample
 * travels as a bitmap beside it, and the pasted object draws a new number. Drawing decodes the
 * sample when it is first needed and keeps the result.
 */
#include "report/objects/blob_object.h"

#include "framework/objects/document_base.h"
#include "model/library.h"
#include "platform/ole/ole.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/objects/object_records.h"
#include "text_ids.h"

namespace vr {
namespace {

// Saving and reading both use this name. With another one, readSample would take the samples of
// existing reports for absent, without an error.
constexpr std::string_view kSampleStream = "BLOB";

}  // namespace

const ObjectKind kBlobFieldObjectKind{
    .kind = 1,
    .kindClass = 1,
    .exportKind = 41,
    .recordTag = 177,
    .endTag = 178,
    .lengthSize = 1,
    .name = textId::fieldKind,
    .toolTip = textId::blobFieldObject,
    .coclass = &typeBlobFieldObject,
    .traits = ObjectTrait::BlobField | ObjectTrait::CanCopy,
    .make = makeObject<RDBlobFieldObject>,
};

// Leaves the field empty and the stream number 0; reading fills them in.
RDBlobFieldObject::RDBlobFieldObject() = default;

RDBlobFieldObject::RDBlobFieldObject(RDSection* section, RDFieldDefinition* field)
    : RDGraphicObject(section) {
  field_.Set(field);
  takeStreamNumber();
  if (section) MakeDefaultName();
}

void RDBlobFieldObject::takeStreamNumber() {
  // Without a document the number stays as it was.
  if (QMDocBase* document = GetDocument()) streamNumber_ = document->nextStreamId++;
}

void RDBlobFieldObject::SetPictureData(Block sample) {
  sample_ = std::move(sample);
  // picture() decodes only while this is null, so the old picture would otherwise go on being
  // shown for the new sample. The natural size stays as it was if the new sample is empty or
  // yields no size.
  picture_ = nullptr;
  if (Size size; picture() && picture_->GetSize(size)) natural_ = size;
}

const BlockPicture* RDBlobFieldObject::picture() {
  if (!picture_ && sample_) picture_ = CreatePictureFromBlock(sample_);
  return picture_.get();
}

void RDBlobFieldObject::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  // A new value type is treated like the deletion of the field.
  if (field_.Is(source) && (hint == HintDeleted || hint == HintValueTypeChanged)) leaveWith(field_);
}

void RDBlobFieldObject::GetUsedFields(FieldCollector& fields, FieldWalk walk) const {
  RDGraphicObject::GetUsedFields(fields, walk);
  field_.EnumerateFields(fields, walk);
}

bool RDBlobFieldObject::IsRecordDependent() const {
  return field_ && !field_->IsEvaluatedBeforeReadingRecords();
}

bool RDBlobFieldObject::DrawContent(QMDrawContext& context, Point offset, std::optional<Color>) {
  const Rect box = GetContentRect().moved(offset);
  // The field's name stands in when there is no picture or it could not be drawn. Without a field
  // too, the answer is false.
  if (picture() && drawCropped(context, box, scale_, natural_,
                               [&](const Rect& whole) { return picture_->Draw(context, whole); }))
    return true;
  return field_ && drawCentred(context, field_->GetName(), box, Color{});
}

ErrorCode RDBlobFieldObject::WriteBounds(QMTSLVStream& stream) {
  return writeBoundsRecord(stream, [&] {
    // Without a field an empty string is written, so that the name after it keeps its place.
    if (auto e = stream.WriteStringInCharset(field_ ? field_->GetFormulaName() : "")) return e;
    return writeNameInPage(stream);
  });
}

// ---- Records

ErrorCode RDBlobFieldObject::SaveFields(QMTSLVStream& stream) {
  if (auto e = RDGraphicObject::SaveFields(stream)) return e;
  if (auto e = field_.Save(stream)) return e;
  // readSizeAndNumber expects this order: width, height, stream number.
  if (auto e = stream.WriteLong(natural_.cx)) return e;
  if (auto e = stream.WriteLong(natural_.cy)) return e;
  return stream.WriteDWord(streamNumber_);
}

ErrorCode RDBlobFieldObject::readSizeAndNumber(FieldSink& sink) {
  if (auto e = TransferValue(sink, natural_, As::Long)) return e;
  return TransferValue(sink, streamNumber_, As::DWord);
}

ErrorCode RDBlobFieldObject::LoadFromStream(QMTSLVStream& stream) {
  if (auto e = RDGraphicObject::LoadFromStream(stream)) return e;
  if (auto e = field_.Load(stream)) return e;
  FieldSink sink(stream, false);
  return readSizeAndNumber(sink);
}

ErrorCode RDBlobFieldObject::SaveParts(QMTSLVStream& stream) {
  if (auto e = RDGraphicObject::SaveParts(stream)) return e;
  // No stream is made then, which readSample accepts as having no sample.
  if (!sample_) return 0;
  constexpr uint32_t kFlags = CFile::modeCreate | CFile::modeWrite | CFile::shareExclusive;
  // A missing document ends in the same error as a stream that cannot be opened.
  auto file =
      stream.document ? stream.document->OpenStreamFile(streamNumber_, kFlags, kSampleStream) : nullptr;
  if (!file) return QMSetError(error::memoryFull);
  if (auto e = file->Write(sample_->data(), sample_->size())) return e;
  return file->Close();
}

ErrorCode RDBlobFieldObject::LoadParts(QMTSLVStream& stream, RDSection* section) {
  if (auto e = RDGraphicObject::LoadParts(stream, section)) return e;
  return readSample(stream.document);
}

ErrorCode RDBlobFieldObject::readSample(QMDocBase* document) {
  if (!document || !document->StreamExists(streamNumber_, kSampleStream)) return 0;
  auto file = document->OpenStreamFile(streamNumber_, CFile::modeRead | CFile::shareExclusive, kSampleStream);
  if (!file) return QMSetError(error::memoryFull);
  uint64_t length = 0;
  if (auto e = file->GetLength(length)) return e;
  auto sample = std::make_shared<std::vector<uint8_t>>(length);
  if (auto e = file->ReadAll(sample->data(), sample->size())) return e;
  // Set only after the whole stream was read, so a failure leaves the former sample. The natural
  // size is not taken from the picture here, since the record has brought it.
  sample_ = std::move(sample);
  return 0;
}

// ---- Archives

ErrorCode RDBlobFieldObject::SerializeEx(QMArchive& archive) {
  if (auto e = RDGraphicObject::SerializeEx(archive)) return e;
  if (auto e = beginOlderForm(archive)) return e;
  if (auto e = readArchivedField(archive, field_)) return e;
  FieldSink sink(archive);
  if (auto e = readSizeAndNumber(sink)) return e;
  // Comes last because it looks for the stream by the number just read.
  return readSample(archive.GetDocument());
}

ErrorCode RDBlobFieldObject::StoreToArchive(QMArchive& archive) {
  // Refused before anything is written, as the archived form needs a field to describe.
  if (!field_) return QMSetError(error::notSupported);
  if (auto e = RDGraphicObject::StoreToArchive(archive)) return e;
  if (auto e = field_->WriteEmbeddedDescription(archive)) return e;
  return archive.WriteSize(natural_);
}

ErrorCode RDBlobFieldObject::LoadFromArchive(QMArchive& archive, const DataObject* data, RDSection* section) {
  if (auto e = RDGraphicObject::LoadFromArchive(archive, data, section)) return e;
  if (auto e = readDescribedField(archive, field_)) return e;
  if (auto e = archive.ReadSize(natural_)) return e;
  if (auto bitmap = data ? data->data(CF_DIB) : std::nullopt) sample_ = makeBlock(*bitmap);
  // The copy needs a stream of its own, or it and the original would save their samples to the
  // same one. If the document's next number is 9, the copy gets 9 and the next object 10.
  takeStreamNumber();
  return 0;
}

ErrorCode RDBlobFieldObject::CopyToDataSource(COleDataSource& source, std::optional<Point> drag) {
  if (auto e = RDGraphicObject::CopyToDataSource(source, drag)) return e;
  return guarded([&] {
    // Without a picture the copy still succeeds, only with no bitmap.
    if (Block bitmap = picture() ? picture_->CopyDib() : nullptr)
      source.CacheGlobalData(CF_DIB, std::string(bytesOf(bitmap)));
  });
}

}  // namespace vr
