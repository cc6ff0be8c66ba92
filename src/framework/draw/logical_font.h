// The fonts of a report. Each is shared by all who ask its manager for the same (font_manager.h), and knows
// what the report's printer made of it.
#pragma once
#include <memory>
#include <optional>

#include "framework/base/object.h"
#include "framework/draw/char_format.h"
#include "framework/draw/font_key.h"
#include "platform/com/com_ptr.h"
#include "platform/draw/advances.h"
#include "platform/draw/font.h"

namespace vr {

class QMDrawContext;
class TypeFace;

struct FontMetrics {  // twips
  int32_t ascent = 0, descent = 0, height = 0, externalLeading = 0, aveCharWidth = 0, maxCharWidth = 0;
};

class LogicalFont : public QMObject {
 public:
  LogicalFont() = default;  // for archives
  LogicalFont(TypeFace&, const FontKey&);
  LogicalFont(const LogicalFont&) = delete;

  // Whoever keeps a font says so by this, or by a FontRef. A font that is kept outlives its manager.
  static void AssignRef(LogicalFont*& slot, LogicalFont* font);
  uint32_t GetRefCount() const { return refCount_; }

  // ---- What was asked for
  FontKey GetKey() const;
  const std::string& GetFaceName() const;
  uint8_t GetFamily() const;
  uint8_t GetPitch() const;
  uint8_t GetCharSet() const;
  int32_t GetSize() const { return size_; }  // twips
  uint16_t GetWeight() const { return weight_; }
  bool IsItalic() const { return italic_; }
  bool IsUnderline() const { return underline_; }
  bool IsStrikeout() const { return strikeout_; }
  FontCharFormat GetCharFormat() const { return GetKey().toCharFormat(); }
  ComPtr<IFont> CreateOleFont() const;

  // ---- What the printer chose. All 0 while the font is not realised.
  const FontMetrics& GetMetrics() const { return metrics_; }
  // The widths of characters in twips: the very widths that the printer's drawing context measures.
  const Advances& GetAdvances() const { return advances_; }
  const std::string& GetActualFaceName() const;
  const LOGFONT* GetPrinterFont() const { return printerFont_ ? &*printerFont_ : nullptr; }
  std::optional<FontCharFormat> GetRealisedCharFormat() const;
  // The height is that of the cell in twips, which is more than the size: to ask for a like font, use GetKey.
  LOGFONT GetLogFont(bool useActualFace = false) const;

  ErrorCode SerializeEx(QMArchive&) override;

 private:
  friend class FontManager;
  friend class TypeFace;
  bool realise(QMDrawContext& printer);

  uint32_t refCount_ = 0;
  TypeFace* face_ = nullptr;
  std::shared_ptr<TypeFace> keptFace_;  // only when the manager has gone while this font was held
  bool italic_ = false, underline_ = false, strikeout_ = false;
  uint16_t weight_ = kNormalFontWeight;
  int32_t size_ = 0;

  FontMetrics metrics_;
  Advances advances_;
  std::optional<LOGFONT> printerFont_;
  std::string actualFace_;  // Empty if it is the face that was asked for.
};

// Keeps a font, or none.
class FontRef {
 public:
  FontRef() = default;
  FontRef(LogicalFont* font) { LogicalFont::AssignRef(font_, font); }
  FontRef(const FontRef& other) : FontRef(other.font_) {}
  FontRef& operator=(const FontRef& other) {
    LogicalFont::AssignRef(font_, other.font_);
    return *this;
  }
  ~FontRef() { LogicalFont::AssignRef(font_, nullptr); }

  LogicalFont* get() const { return font_; }
  operator LogicalFont*() const { return font_; }
  LogicalFont* operator->() const { return font_; }

 private:
  LogicalFont* font_ = nullptr;
};

// A name in one character set, with the sizes and styles of it that are in use.
class TypeFace : public QMObject {
 public:
  TypeFace() = default;  // for archives
  explicit TypeFace(const FontKey&);

  const std::string& GetName() const { return name_; }
  uint8_t GetPitchAndFamily() const { return pitchAndFamily_; }
  uint8_t GetCharSet() const { return charSet_; }
  const QMOwnerArray<LogicalFont>& GetFonts() const { return fonts_; }

  ErrorCode SerializeEx(QMArchive&) override;

 private:
  friend class FontManager;
  friend class LogicalFont;
  static void retire(std::unique_ptr<TypeFace>);

  std::string name_;
  uint8_t pitchAndFamily_ = 0, charSet_ = 0;
  uint16_t flags_ = 0;  // only stored
  QMOwnerArray<LogicalFont> fonts_;
};

}  // namespace vr
