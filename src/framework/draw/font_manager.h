// Hands out the fonts of one report, realised on its printer.
#pragma once
#include <map>
#include <unordered_map>

#include "framework/draw/logical_font.h"

namespace vr {

class Printer;
enum class NewObjectFontSlot;  // designer_options.h

class FontManager : public QMObject {
 public:
  explicit FontManager(Printer* printer = nullptr) : printer_(printer) {}
  FontManager(const FontManager&) = delete;
  // A font that is still held stays for its holder. That should not happen: the user gets a message for each.
  ~FontManager() override;

  Printer* GetPrinter() const { return printer_; }
  bool SetPrinter(Printer*);  // realises all fonts anew; false when the printer cannot
  const QMOwnerArray<TypeFace>& GetFaces() const { return faces_; }

  // The same object for the same font, as long as the manager lives. Null when the printer cannot realise it.
  LogicalFont* GetFont(const FontKey&);
  LogicalFont* GetFontForLogFont(const LOGFONT&);             // its height is the size in twips
  LogicalFont* GetFontFromCharFormat(const FontCharFormat&);  // null unless it describes a whole font
  LogicalFont* GetFontForCharFormat(const FontCharFormat& changes, const LogicalFont& base);
  LogicalFont* GetFontFromOleFont(IFont&);

  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
  ErrorCode SerializeEx(QMArchive&) override;  // The printer must have been read before.

 private:
  struct SameFont {
    size_t operator()(const FontKey&) const;
    bool operator()(const FontKey&, const FontKey&) const;
  };
  QMDrawContext* printerContext();
  void leavePrinterContext();
  LogicalFont& add(const FontKey&);
  void index(TypeFace&);
  void retireFaces();

  Printer* printer_;
  QMDrawContext* context_ = nullptr;  // the printer's, once fonts were realised there
  QMOwnerArray<TypeFace> faces_;
  std::map<std::pair<std::string, uint8_t>, TypeFace*> facesByName_;  // The key is name and character set.
  std::unordered_map<FontKey, LogicalFont*, SameFont, SameFont> fonts_;
};

// A font as a record of its own. Also: LogicalFont::WriteToStream.
ErrorCode SaveLogicalFont(QMTSLVStream&, const LogicalFont&);
ErrorCode LoadLogicalFont(QMTSLVStream&, FontManager&, LogicalFont*& font);

// The font that the user's options give to new objects of a kind.
LogicalFont* GetNewObjectFont(FontManager&, NewObjectFontSlot);

void registerFontClasses();  // Makes the classes of fonts known to archives. Called once, at start.

}  // namespace vr
