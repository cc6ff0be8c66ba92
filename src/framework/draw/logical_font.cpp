#include "framework/draw/logical_font.h"

#include "framework/app/message.h"
#include "framework/draw/draw_context.h"
#include "platform/com/font.h"

namespace vr {

LogicalFont::LogicalFont(TypeFace& face, const FontKey& key)
    : face_(&face),
      italic_(key.italic),
      underline_(key.underline),
      strikeout_(key.strikeout),
      weight_(key.weight),
      size_(key.size) {}

void LogicalFont::AssignRef(LogicalFont*& slot, LogicalFont* font) {
  if (font) ++font->refCount_;
  LogicalFont* old = std::exchange(slot, font);
  if (!old) return;
  // The last holder of a font that has outlived its manager may take the face along, and with it the font.
  std::shared_ptr<TypeFace> face;
  if (!--old->refCount_) face = std::move(old->keptFace_);
}

FontKey LogicalFont::GetKey() const {
  return {GetFaceName(), GetFamily(), GetPitch(), GetCharSet(), size_,
          italic_,       underline_,  strikeout_, weight_};
}
const std::string& LogicalFont::GetFaceName() const {
  return face_->name_;
}
uint8_t LogicalFont::GetFamily() const {
  return face_->pitchAndFamily_ & 0xF0;
}
uint8_t LogicalFont::GetPitch() const {
  return face_->pitchAndFamily_ & 0x0F;
}
uint8_t LogicalFont::GetCharSet() const {
  return face_->charSet_;
}
const std::string& LogicalFont::GetActualFaceName() const {
  return actualFace_.empty() ? GetFaceName() : actualFace_;
}

ComPtr<IFont> LogicalFont::CreateOleFont() const {
  return OleCreateFontIndirect(GetKey().toFontDesc());
}

std::optional<FontCharFormat> LogicalFont::GetRealisedCharFormat() const {
  if (!printerFont_) return {};
  FontKey chosen = FontKey::from(*printerFont_);
  chosen.size = size_;
  return chosen.toCharFormat();
}

LOGFONT LogicalFont::GetLogFont(bool useActualFace) const {
  FontKey key = GetKey();
  if (useActualFace) key.face = GetActualFaceName();
  return key.toLogFont(metrics_.height);
}

// Selects two fonts: first what was asked for, to learn what the printer makes of it, and then that choice
// itself. A negative height is that of the characters, without the internal leading of their cells.
bool LogicalFont::realise(QMDrawContext& printer) {
  constexpr int32_t kLargest = (UINT16_MAX + 1) * kTwipsPerPoint - 1;  // whose points a stored word holds
  printerFont_.reset();
  actualFace_.clear();
  if (size_ > kLargest || size_ < -kLargest) return false;

  CDC& dc = *printer.GetDC();
  const QMScaler& scaler = printer.GetScaler();
  const LOGFONT before = dc.SelectFont(GetKey().toLogFont(-scaler.ToDeviceHeight(size_)));
  try {
    const TEXTMETRIC chosen = dc.GetTextMetrics();
    metrics_ = {.ascent = scaler.FromDeviceHeight(chosen.ascent),
                .descent = scaler.FromDeviceHeight(chosen.descent),
                .height = scaler.FromDeviceHeight(chosen.height),
                .externalLeading = scaler.FromDeviceHeight(chosen.externalLeading),
                .aveCharWidth = scaler.FromDeviceWidth(chosen.aveCharWidth),
                .maxCharWidth = scaler.FromDeviceWidth(chosen.maxCharWidth)};
    if (metrics_.aveCharWidth < 1) metrics_.aveCharWidth = metrics_.maxCharWidth;

    FontKey key{.face = dc.GetTextFace(),
                .charSet = chosen.charSet,
                .italic = chosen.italic != 0,
                .underline = chosen.underlined != 0,
                .strikeout = chosen.struckOut != 0,
                .weight = uint16_t(chosen.weight)};
    key.setPitchAndFamily(chosen.pitchAndFamily);
    if (key.face != GetFaceName()) actualFace_ = key.face;
    dc.SelectFont(key.toLogFont(chosen.internalLeading - chosen.height));
    advances_ = dc.GetAdvances();  // the unit of every printer is a twip
    printerFont_ = dc.GetFont();
  } catch (const CResourceException&) {  // the machine has no font at all
  }
  dc.SelectFont(before);
  return printerFont_.has_value();
}

TypeFace::TypeFace(const FontKey& key)
    : name_(key.face), pitchAndFamily_(key.pitchAndFamily()), charSet_(key.charSet) {}

// The face goes now, unless fonts of it are held: these share it from here on.
void TypeFace::retire(std::unique_ptr<TypeFace> owned) {
  if (std::ranges::none_of(owned->fonts_, [](const auto& font) { return font->refCount_ != 0; }))
    return;  // It needs no memory, of which there may be none.
  const std::shared_ptr<TypeFace> face = std::move(owned);
  for (auto& font : face->fonts_) {
    if (!font->refCount_) continue;
    font->keptFace_ = face;
    QMShowErrorCode(error::fontStillInUse);
  }
}

}  // namespace vr
