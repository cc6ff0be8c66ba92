#include "framework/objects/archive.h"

#include "framework/objects/document_base.h"
#include "framework/objects/record_form.h"

namespace vr {

struct QMArchive::SlipStream {
  SlipStream(std::unique_ptr<QMOleStreamFile> stream, const QMArchive& main)
      : file(std::move(stream)),
        archive(*file, main.IsStoring() ? store : load, main.document_, main.textInMemory_) {}
  std::unique_ptr<QMOleStreamFile> file;
  QMArchive archive;  // goes before its file
};

QMArchive::QMArchive(QMFileBase& file, Mode mode, QMDocBase* document, bool textInMemory)
    : CArchive(file.GetMFCFile(), mode, document, textInMemory),
      file_(file),
      document_(document),
      textInMemory_(textInMemory) {}

QMArchive::~QMArchive() = default;

// Closes everything, also after a failure; the first failure is told.
ErrorCode QMArchive::Close() {
  QMErrorInfoPtr first;
  auto note = [&](ErrorCode e) {
    if (e && !first) first = QMMakeCurrentError(e);
  };
  for (auto& [id, slip] : slipStreams_) note(slip->archive.Close());
  slipStreams_.clear();
  note(guarded([&] { CArchive::Close(); }));
  return first ? QMSetCurrentError(first) : 0;
}

// ---- Side streams

QMArchive* QMArchive::GetSlipStream(uint16_t id) {
  auto found = slipStreams_.find(id);
  if (found == slipStreams_.end()) {
    auto opened = openSlipStream(id);
    if (!opened) return nullptr;
    found = slipStreams_.emplace(id, std::move(opened)).first;
  }
  return &found->second->archive;
}

std::unique_ptr<QMArchive::SlipStream> QMArchive::openSlipStream(uint16_t id) {
  auto* main = dynamic_cast<QMOleStreamFile*>(&file_);
  if (!document_ || !main || !main->IsOpen()) return nullptr;
  std::string baseName = main->GetStreamName() + " SS";
  if (IsLoading() && !(document_->IsFeatureSupported(id) && document_->StreamExists(id, baseName)))
    return nullptr;
  uint32_t access = IsLoading() ? CFile::modeRead : CFile::modeReadWrite | CFile::modeCreate;
  auto file = document_->OpenStreamFile(id, access | CFile::shareExclusive, baseName);
  return file ? std::make_unique<SlipStream>(std::move(file), *this) : nullptr;
}

// ---- Writing

ErrorCode QMArchive::WriteString(std::string_view text) {
  return guarded([&] { CArchive::WriteString(text); });
}

ErrorCode QMArchive::WriteOptionalString(const std::optional<std::string>& text) {
  if (auto e = WriteBool(!text)) return e;  // 1: there is no text
  return text ? WriteString(*text) : 0;
}

ErrorCode QMArchive::WritePoint(Point point) {
  if (auto e = WriteLong(point.x)) return e;
  return WriteLong(point.y);
}

ErrorCode QMArchive::WriteSize(Size size) {
  return WritePoint({size.cx, size.cy});
}

ErrorCode QMArchive::WriteRect(const Rect& rect) {
  if (auto e = WritePoint(rect.topLeft())) return e;
  return WritePoint({rect.right, rect.bottom});
}

ErrorCode QMArchive::WriteObject(const CObject* object) {
  return guarded([&] { CArchive::WriteObject(object); });
}

ErrorCode QMArchive::WriteClass(const ArchivedClass& row) {
  return guarded([&] { CArchive::WriteClass(row); });
}

// ---- Reading

ErrorCode QMArchive::ReadWordAsInt(int32_t& v) {
  return guarded([&] { v = Read<int16_t>(); });
}

ErrorCode QMArchive::ReadString(std::string& text) {
  return guarded([&] { text = CArchive::ReadString(); });
}

ErrorCode QMArchive::ReadOptionalString(std::optional<std::string>& text) {
  return guarded([&] {
    bool absent = Read<uint16_t>();
    if (!absent) text = CArchive::ReadString();
  });
}

ErrorCode QMArchive::ReadPoint(Point& point) {
  return guarded([&] { point = {Read<int32_t>(), Read<int32_t>()}; });
}

ErrorCode QMArchive::ReadSize(Size& size) {
  return guarded([&] { size = {Read<int32_t>(), Read<int32_t>()}; });
}

ErrorCode QMArchive::ReadRect(Rect& rect) {
  return guarded([&] { rect = {Read<int32_t>(), Read<int32_t>(), Read<int32_t>(), Read<int32_t>()}; });
}

ErrorCode QMArchive::ReadClass(const ArchivedClass*& row) {
  return guarded([&] { row = CArchive::ReadClass(); });
}

ErrorCode QMArchive::ReadVersion(std::initializer_list<uint16_t> known, uint16_t* found) {
  uint16_t version = 0;
  if (auto e = ReadWord(version)) return e;
  if (found) *found = version;
  bool isKnown = std::find(known.begin(), known.end(), version) != known.end();
  return isKnown ? 0 : QMSetError(error::unsupportedVersion);
}

ErrorCode SerializeStrings(QMArchive& archive, QMStringArray& list) {
  FieldSink sink(archive);
  return TransferList(sink, list, As::Long, [&](std::string& text) { return sink.Text(text); });
}

}  // namespace vr
