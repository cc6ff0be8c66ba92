/*
 * Keeps one font object for each distinct key and realises it on the printer's context. The
 * getters reduce their input to a FontKey and end in GetFont, which looks the key up, adds a
 * missing font under its face and realises it if there is a context. faces_ owns the fonts, and
 * the two maps only point into it. The context is fetched on first need and left before the
 * printer changes or the fonts go.
 */
#include "framework/draw/font_manager.h"

#include <tuple>

#include "framework/options/options_store.h"
#include "framework/print/printer.h"

namespace vr {

size_t FontManager::SameFont::operator()(const FontKey& key) const {
  const uint64_t effects = key.italic | key.underline << 1 | key.strikeout << 2;
  const uint64_t style =
      uint64_t(uint32_t(key.size)) << 32 | uint64_t(key.weight) << 16 | uint64_t(key.charSet) << 8 | effects;
  return std::hash<std::string>()(key.face) ^ style;
}

// Compares just what the hash mixes in. FontKey's own comparison also looks at family and pitch,
// and would split fonts that differ only there.
bool FontManager::SameFont::operator()(const FontKey& a, const FontKey& b) const {
  auto identity = [](const FontKey& k) {
    return std::tie(k.size, k.weight, k.italic, k.underline, k.strikeout, k.charSet, k.face);
  };
  return identity(a) == identity(b);
}

FontManager::~FontManager() {
  retireFaces();
}

void FontManager::retireFaces() {
  // The context does not keep its selected font alive, so it must drop it before the faces are
  // destroyed.
  leavePrinterContext();
  fonts_.clear();
  facesByName_.clear();
  while (!faces_.IsEmpty()) TypeFace::retire(faces_.RemoveAt(faces_.GetSize() - 1));
}

// ---- The printer

// Null while there is no device.
QMDrawContext* FontManager::printerContext() {
  if (!context_ && printer_ && printer_->HasDC()) {
    printer_->GetDrawContext().AddDependent(this);
    context_ = &printer_->GetDrawContext();
  }
  return context_;
}

void FontManager::leavePrinterContext() {
  if (!context_) return;
  context_->SelectFont(nullptr);
  std::exchange(context_, nullptr)->RemoveDependent(this);
}

void FontManager::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  if (hint != HintDeleted || source != context_) return;
  leavePrinterContext();
  // The context belongs to the printer, so both are dropped. Until SetPrinter names another, new
  // fonts are handed out unrealised.
  printer_ = nullptr;
}

bool FontManager::SetPrinter(Printer* printer) {
  // Must come first: printerContext() would otherwise go on answering the old context.
  leavePrinterContext();
  printer_ = printer;
  QMDrawContext* context = printerContext();
  if (!context) return false;
  for (auto& face : faces_)
    for (auto& font : face->fonts_)
      if (!font->realise(*context)) return false;
  return true;
}

// ---- Fonts

LogicalFont& FontManager::add(const FontKey& key) {
  // The first key for a name and character set also fixes the face's family and pitch; later keys
  // share that face whatever theirs are.
  TypeFace*& face = facesByName_[{key.face, key.charSet}];
  if (!face) face = &faces_.Add(std::make_unique<TypeFace>(key));
  LogicalFont& font = face->fonts_.Add(std::make_unique<LogicalFont>(*face, key));
  fonts_.emplace(key, &font);
  return font;
}

// The first entry wins when loaded fonts coincide: archives store whole points, so 210 twips
// return as 200 and may meet a font that already had 200.
void FontManager::index(TypeFace& face) {
  facesByName_.try_emplace({face.name_, face.charSet_}, &face);
  for (auto& font : face.fonts_) fonts_.try_emplace(font->GetKey(), font.get());
}

LogicalFont* FontManager::GetFont(const FontKey& key) {
  auto found = fonts_.find(key);
  LogicalFont& font = found == fonts_.end() ? add(key) : *found->second;
  if (font.GetPrinterFont()) return &font;
  QMDrawContext* context = printerContext();
  // A font that fails stays in the table, so the next request tries the same object again.
  return !context || font.realise(*context) ? &font : nullptr;
}

LogicalFont* FontManager::GetFontForLogFont(const LOGFONT& font) {
  return GetFont(FontKey::from(font));
}

LogicalFont* FontManager::GetFontFromCharFormat(const FontCharFormat& format) {
  return format.mask == FontCharFormat::kWholeFont ? GetFont(FontKey().changedBy(format)) : nullptr;
}

LogicalFont* FontManager::GetFontForCharFormat(const FontCharFormat& changes, const LogicalFont& base) {
  return GetFont(base.GetKey().changedBy(changes));
}

LogicalFont* FontManager::GetFontFromOleFont(IFont& font) {
  const std::optional<FontKey> key = FontKey::from(font);
  return key ? GetFont(*key) : nullptr;
}

LogicalFont* GetNewObjectFont(FontManager& manager, NewObjectFontSlot slot) {
  const NewObjectFont* chosen = GetNewObjectOptions().GetFontSlot(int(slot));
  if (!chosen) return nullptr;
  FontKey key{.face = chosen->Face,
              .charSet = uint8_t(chosen->CharSet),
              .size = chosen->TwipSize,
              .italic = chosen->Italic,
              .underline = chosen->Underline,
              .strikeout = chosen->StrikeOut,
              .weight = uint16_t(chosen->Weight)};
  // The option's number carries the family in its high four bits and the pitch in the low four.
  key.setPitchAndFamily(uint8_t(chosen->Pitch));
  return manager.GetFont(key);
}

}  // namespace vr
