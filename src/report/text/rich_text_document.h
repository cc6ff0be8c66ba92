// The editor's copy of a text, as a text object sees it. Only editing and the import of RTF and HTML need
// one.
//
// Positions are characters, and a field takes two. Paragraphs and fields are numbered from 1. Formats and
// fields have lengths in twips, but for character spacing (points, 16.16).
// Places and heights of lines are pixels of GetDisplayDC. Formats apply to the selection. Nothing here draws
// but Draw.
#pragma once
#include "framework/draw/font_key.h"
#include "report/text/paragraph.h"

namespace vr {

class CWnd;
class RDPaigeManager;

struct TextRange {
  int32_t begin = 0, end = 0;
  bool operator==(const TextRange&) const = default;
};

// One edit, from before it was made.
class RDRichTextUndoState : public CObject {};

class RDRichTextDocument : public CObject, public RefCounted {
 public:
  using Factory = ErrorCode (*)(Ref<RDRichTextDocument>&);
  static ErrorCode Create(Ref<RDRichTextDocument>&);
  static Factory SetFactory(Factory);  // Answers the factory from before.
  ~RDRichTextDocument() override;

  // ---- Devices
  // The context is its print device for as long as the document lives.
  void UseMeasuringContext(RDPaigeManager*);
  virtual void SetPrintDevice(CDC*) = 0;
  virtual void SetDeviceWindow(CWnd*) = 0;
  virtual QMDrawContext& GetDisplayDC() = 0;
  // Lines are broken at the width in twips; without one they fill the area. Drawing leaves that as it is.
  virtual void SetAreaBounds(const Rect&, std::optional<int32_t> lineWidth = {}) = 0;
  virtual Rect GetAreaBounds() const = 0;
  virtual void SetPageColor(Color) = 0;
  virtual void Draw(const Rect& device, QMDrawContext&, bool onPageColour) = 0;

  // ---- Editing
  bool changed = false;
  virtual void SetEditMode() = 0;  // also forgets what the mouse did before
  virtual void SetDisplayMode() = 0;
  virtual void SetHiliteStates(bool on) = 0;  // Shows or hides the selection and the caret.
  // For all documents: text on a background of this colour gets none drawn, and shows the page's.
  virtual void SetEngineBackColor(Color) = 0;
  virtual TextRange GetSelection() const = 0;
  virtual void SetSelection(TextRange) = 0;
  virtual bool ScrollToView() = 0;  // Scrolls to the caret, and answers whether it had to.
  virtual ErrorCode PrepareUndoForFormat(std::unique_ptr<RDRichTextUndoState>&) = 0;

  // ---- Text
  virtual int32_t GetTextSize() const = 0;
  virtual ErrorCode Insert(std::string_view) = 0;  // Replaces the selection.
  void SelectAll() { SetSelection({0, GetTextSize()}); }
  ErrorCode ReplaceAllText(std::string_view);
  virtual ErrorCode PasteRtf(std::string_view) = 0;
  virtual ErrorCode PasteHtml(std::string_view) = 0;
  // Imports the block if there is one, else the file, as RTF, HTML or plain text, as its content says.
  virtual ErrorCode ImportFile(const std::string& path, std::optional<std::string_view> block) = 0;
  virtual Ref<RDRichTextDocument> CopySelection() const = 0;  // Answers null on failure.

  // ---- Characters
  struct Run {
    std::string text;
    FontKey font;
    Color colour{};
    int32_t characterSpacing = 0;
    RDFieldElement* field = nullptr;  // If there is a field, the other members mean nothing.
  };
  // Moves the offset behind the run. At the end the run has no text, and the style that typing there would
  // have.
  virtual Run ReadRun(int32_t& offset, int32_t end) const = 0;
  virtual FontKey GetFontAndStyle() const = 0;
  virtual void SetDefaultFont(const FontKey&) = 0;
  virtual void ApplyFontDescription(const FontCharFormat&) = 0;  // Applies what the format's mask names.
  virtual void SetTextColor(Color) = 0;
  virtual void SetCharSpacing(int32_t) = 0;

  // ---- Paragraphs and lines
  virtual int32_t GetNumPars() const = 0;  // 1 at least
  virtual TextRange GetParagraphRange(int32_t paragraph) const = 0;
  virtual ErrorCode GetParagraphFormat(int32_t paragraph, ParagraphFormat&) const = 0;  // with its tabs
  virtual void SetAlignment(int32_t) = 0;
  virtual void SetIndent(Indent, int32_t) = 0;
  virtual void SetLineSpacing(int32_t, VRLineSpacingType) = 0;
  virtual void ReplaceTabs(std::span<const RDTabStop>) = 0;
  virtual int32_t GetNumLines() const = 0;
  virtual int32_t GetTotalTextHeight() const = 0;
  virtual int32_t GetFirstLineAscent() const = 0;  // twips

  // ---- Fields. It shares each element with the paragraphs.
  struct Embed {
    RDFieldElement* element;
    int32_t offset;
  };
  virtual std::vector<RDFieldElement*> GetFieldElements() const = 0;  // Leaves out embeds that lost theirs.
  virtual int32_t GetEmbedCount() const = 0;
  virtual Embed GetEmbedAt(int32_t number) const = 0;
  // The field replaces the selection. If the pointer for it is null, no undo state is made.
  virtual ErrorCode InsertFieldWithUndo(RDFieldElement&, Size, int32_t descent,
                                        std::unique_ptr<RDRichTextUndoState>*, bool noScrolling) = 0;
  virtual void DeleteField(const RDFieldElement&) = 0;  // The rest of the selection stays selected.
  // Moves an offset inside a field to the field's end.
  virtual void SnapOutOfEmbed(int32_t& offset) const = 0;

 private:
  RDPaigeManager* measuring_ = nullptr;
};

ErrorCode createEditorDocument(Ref<RDRichTextDocument>&);  // This is the factory until SetFactory is called.

}  // namespace vr
