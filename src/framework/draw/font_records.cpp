// Fonts as reports store them.
//
// Record 8, one font:
//   face                         text
//   family, pitch, character set compact
//   size in whole points         word
//   italic, underline, strikeout short
//   weight                       word
//   size in twips                long; older records end before it
//
// In archives all numbers are words, and each object begins with its version:
//   FontManager   its printer; the count of faces (long); the faces
//   TypeFace      name, family, pitch, character set, flags; the count of fonts (long); the fonts
//   LogicalFont   its face; italic, underline, strikeout, weight, size in whole points
#include "framework/draw/font_manager.h"
#include "framework/objects/record_form.h"
#include "framework/print/printer.h"

namespace vr {
namespace {

constexpr uint16_t kArchiveVersion = 0x500;

struct StoredFont : FontKey {
  uint16_t points = uint16_t(size / kTwipsPerPoint);
};

ErrorCode transferTwips(FieldSink& sink, StoredFont& font) {
  if (sink.IsStoring() || sink.BytesLeft() >= sizeof font.size)
    return TransferValue(sink, font.size, As::Long);
  font.size = font.points * kTwipsPerPoint;
  return 0;
}

constexpr Step<StoredFont> kFontSteps[] = {
    field<&StoredFont::face>(As::Text),       field<&StoredFont::family>(As::Compact),
    field<&StoredFont::pitch>(As::Compact),   field<&StoredFont::charSet>(As::Compact),
    field<&StoredFont::points>(As::Word),     field<&StoredFont::italic>(As::Short),
    field<&StoredFont::underline>(As::Short), field<&StoredFont::strikeout>(As::Short),
    field<&StoredFont::weight>(As::Word),     call<transferTwips>(),
};
constexpr RecordForm<StoredFont> kFontForm{8, 0x700, 1, kFontSteps};

// Up to the first that fails.
template <class... T>
ErrorCode transferWords(FieldSink& sink, T&... values) {
  ErrorCode e;
  static_cast<void>(((e = TransferValue(sink, values, As::Word)) || ...));
  return e;
}

template <class T>
ErrorCode transferReference(QMArchive& archive, T*& object) {
  return archive.IsStoring() ? archive.WriteObject(object) : archive.ReadObjectReference(object);
}

ErrorCode forged() {
  return guarded([] { throw CArchiveException(CArchiveException::badIndex); });
}

}  // namespace

ErrorCode SaveLogicalFont(QMTSLVStream& stream, const LogicalFont& font) {
  FieldSink sink(stream, true);
  StoredFont stored{font.GetKey()};
  return Transfer(sink, stored, kFontForm);
}

ErrorCode LoadLogicalFont(QMTSLVStream& stream, FontManager& manager, LogicalFont*& font) {
  font = nullptr;
  FieldSink sink(stream, false);
  StoredFont stored;
  if (auto e = Transfer(sink, stored, kFontForm)) return e;
  font = manager.GetFont(stored);
  return font ? ErrorCode() : QMSetError(error::cannotGetTextMetrics);
}

ErrorCode LogicalFont::SerializeEx(QMArchive& archive) {
  if (auto e = archive.TransferVersion(kArchiveVersion)) return e;
  if (auto e = transferReference(archive, face_)) return e;
  if (!face_) return forged();
  FieldSink sink(archive);
  auto points = uint16_t(size_ / kTwipsPerPoint);
  if (auto e = transferWords(sink, italic_, underline_, strikeout_, weight_, points)) return e;
  if (archive.IsLoading()) size_ = points * kTwipsPerPoint;
  return 0;
}

ErrorCode TypeFace::SerializeEx(QMArchive& archive) {
  if (auto e = archive.TransferVersion(kArchiveVersion)) return e;
  FieldSink sink(archive);
  uint8_t family = pitchAndFamily_ & 0xF0, pitch = pitchAndFamily_ & 0x0F;
  if (auto e = sink.Text(name_)) return e;
  if (auto e = transferWords(sink, family, pitch, charSet_, flags_)) return e;
  pitchAndFamily_ = family | pitch;
  if (auto e = SerializeObjects(archive, fonts_)) return e;
  const bool allAreOwn = std::ranges::all_of(fonts_, [&](auto& font) { return font && font->face_ == this; });
  return allAreOwn ? ErrorCode() : forged();
}

ErrorCode FontManager::SerializeEx(QMArchive& archive) {
  if (auto e = archive.TransferVersion(kArchiveVersion)) return e;
  if (auto e = transferReference(archive, printer_)) return e;
  if (archive.IsStoring()) return SerializeObjects(archive, faces_);

  QMOwnerArray<TypeFace> loaded;
  retireFaces();
  if (auto e = SerializeObjects(archive, loaded)) return e;
  if (loaded.Find(nullptr) != kNotFound) return forged();
  faces_ = std::move(loaded);
  for (auto& face : faces_) index(*face);
  SetPrinter(printer_);  // fails for one that is not installed here: the report then looks for another
  return 0;
}

void registerFontClasses() {
  static constexpr ArchivedClass kClasses[] = {
      archived<FontManager>("FontManager"),
      archived<TypeFace>("TypeFace"),
      archived<LogicalFont>("LogicalFont"),
  };
  registerArchivedClasses(kClasses);
}

}  // namespace vr
