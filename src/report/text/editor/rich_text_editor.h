// The editor's document over the engine: what a text object needs of it (rich_text_document.h), and what
// windows and commands need besides: keys, the mouse, undo, and formats of the selection.
//
// The units and the numbering are those of RDRichTextDocument. Only the keys, the mouse, moves of the caret,
// scrolling and Undo draw at once; after other changes the window is redrawn by whoever made them. Some
// functions have no caller here.
#pragma once
#include "platform/window/key_modifiers.h"
#include "report/commands/snapshot.h"
#include "report/text/editor/engine_binding.h"
#include "report/text/rich_text_document.h"

namespace vr {

class RDRichTextEditor;
class RDTextObject;

// A step of undo, which takes one edit back and makes it again. The engine keeps the text with its embeds.
// The fields on these are saved to blocks meanwhile, since an element that nobody shows must not use its
// field.
class RDEngineUndoState final : public RDRichTextUndoState {
 public:
  ~RDEngineUndoState() override;

 private:
  friend class RDRichTextEditor;
  struct SavedField {
    EngineEmbedRef* embed;             // valid for as long as the engine's step
    int32_t offset;                    // in the text that shows it
    std::optional<std::string> block;  // the element's; none before it is needed
    std::optional<Snapshot> summary;   // which the block binds to the group where the text stands
  };
  using SavedFields = std::vector<SavedField>;
  void SetUndoRef(EngineUndo*);  // Disposes of the one before.
  static ErrorCode StoreFields(SavedFields&, const RDRichTextEditor&);
  static ErrorCode RestoreFields(const SavedFields&, RDTextObject& owner);
  void RelinkFields(const RDRichTextEditor&);
  void ReleaseUnseenFields();

  const EngineUse use_;
  EngineUndo* undo_ = nullptr;
  bool isUndone_ = false;
  SavedFields removed_, inserted_;     // by the edit
  std::vector<EngineEmbedRef*> kept_;  // all of the text, before a change of formats
};

class RDRichTextEditor final : public RDRichTextDocument {
 public:
  using UndoState = std::unique_ptr<RDRichTextUndoState>;

  static ErrorCode Create(Ref<RDRichTextEditor>&);  // textEngineFailed: the library is missing or refuses
  ~RDRichTextEditor() override;

  // ---- Input. A state that is handed out is null when there is nothing to undo.
  // Home, End, Page Up, Page Down, the arrows and Delete, by their virtual keys; others do nothing.
  ErrorCode HandleKey(uint32_t key, KeyModifiers, UndoState&);
  // A character as WM_CHAR brings it, or one of EngineKeys. Of the control characters only tab, return and
  // backspace do anything. If `scroll` is not given, the text decides whether the view follows.
  ErrorCode KeyInsert(char32_t, KeyModifiers, UndoState&, std::optional<bool> scroll = {});
  void OnLButtonDown(uint32_t keyFlags, Point, CWnd&);
  void OnLButtonUp(uint32_t keyFlags, Point);
  void OnMouseMove(uint32_t keyFlags, Point);
  void OnLButtonDblClk(uint32_t keyFlags, Point);
  bool HasScrolled() const { return scrolled_; }  // by the last key, insertion or undo

  // ---- Undo. Each state is made before its edit. A failure leaves the text and its fields as they were.
  ErrorCode PrepareUndoForTyping(UndoState&);
  ErrorCode PrepareUndoForDelete(EngineUndoVerb, UndoState&);  // Backspace or ForwardDelete
  // `data` is the count of characters that will come.
  ErrorCode PrepareUndoForInsert(int32_t data, UndoState&);
  ErrorCode PrepareUndoForEmbed(UndoState&);
  // Turns the state round, so that the next call makes the edit again. Fields that come back belong to the
  // text object, which must be the one that this editor works for.
  ErrorCode Undo(RDRichTextUndoState&, RDTextObject&, bool draw);
  void BeginUpdate();  // Called after each change that the text object has to read back.

  // ---- Text and selection
  // Makes an editor with the same text, whose lines break as on that printer. Only tests call it.
  ErrorCode CloneForDevice(Ref<RDRichTextEditor>&, CDC* printer) const;
  // Puts all of its text in the place of all of the other's, or only of what is selected there.
  ErrorCode CopyTextInto(RDRichTextEditor&, bool replaceAll) const;
  void DeleteSelection();
  bool HasSelection() const;
  int32_t GetSelectedParagraph() const;
  void SetSelectionFromPoint(Point);
  bool IsHighlightActive() const;
  void ShowCaret(bool on);   // Lets it blink while the highlight is active.
  bool IsMultiLine() const;  // While the highlight is active, as it was when that was switched on.
  void CaretToTextStart();
  void CaretToTextEnd();
  void CaretToLineStart();
  void CaretToLineEnd();
  void ExtendToTextStart();
  void ExtendToTextEnd();
  void ExtendToLineStart();
  void ExtendToLineEnd();

  // ---- Formats of the selection. Those "for all" change the whole text.
  FontCharFormat GetFontDescription() const;
  void ApplyFontDescriptionToAll(const FontCharFormat&);  // Leaves all selected.
  Color GetTextColor() const;
  void SetTextColorForAll(Color);  // This and the next ones leave the caret at the beginning.
  void SetAlignmentForAll(int32_t);
  void SetIndentForAll(Indent, int32_t);
  Color GetBackColor() const;
  void SetBackColorForAll(Color);  // Leaves the selection alone.
  Color GetPageColor() const;
  int32_t GetCharSpacing() const;
  int32_t GetAlignment() const;
  int32_t GetIndent(Indent) const;
  int32_t GetLineSpacing(VRLineSpacingType&) const;
  void SetTab(RDTabStop);  // An alignment that no tab can have removes the tab at the position.
  void ClearTabAt(int32_t position);
  void ResetTabBase();  // Tabs count from the left edge again.

  // ---- Measuring
  // Where a line begins, the one before it ends: `lineBegins` says which of the two is meant.
  int32_t OffsetToLineNum(int32_t offset, bool lineBegins) const;
  int32_t GetLinesHeight(int32_t first, int32_t last) const;
  Rect GetCharRectAtPoint(Point) const;
  // A corner of the character at the end of the selection: as it is seen, or as if nothing were scrolled.
  Point GetCaretPoint(bool scrolled, bool bottomRight) const;
  // The following functions raise a length in twips to what the text needs.
  void GetUnwrappedWidth(int32_t&) const;   // of one paragraph, whose lines are that wide now, in one line
  void GetSingleLineWidth(int32_t&) const;  // This one may also lower it.
  void GetAreaWidthAtLeast(int32_t&) const;
  void GetAreaHeightAtLeast(int32_t&) const;
  void AddFontHeight(int32_t& total) const;  // Adds the size of the font at the selection.

  // ---- Fields
  ErrorCode InsertEmbed(RDFieldElement&, Size, int32_t descent, bool noScrolling, EngineEmbedRef*&);
  bool IsEmbedSelected() const;
  int32_t GetSelectedEmbedCount() const;
  RDFieldElement* GetSelectedEmbedAt(int32_t number) const;
  RDFieldElement* FindEmbedInSelection() const;
  RDFieldElement* FirstEmbedElement() const;
  RDFieldElement* GetClickedEmbedElement() const;
  std::string GetSelectedFieldName() const;
  void SelectNextEmbed();
  void SelectEmbedAt(int32_t number);
  void SelectEmbedBeforeCaret();
  void DetachSharedEmbeds();    // Takes the fields off embeds that stand at several places.
  Rect GetEmbedBounds() const;  // of the selection's first
  void SetEmbedBounds(const Rect&);

  // ---- View
  void DrawScaled(const Rect&, QMDrawContext&);
  void SetScaling(EngineScale);
  static EngineScale NormaliseZoom(EngineScale);  // Avoids zooms at which letters would stand badly.
  static Rect UnscaleRect(EngineScale, const Rect&);
  void SetDeviceDC(CDC*);
  void SetDisplayDevice();
  Size GetResolution() const;  // dots per inch
  void SetScrollValues(Point);
  void ScrollToTop();
  void ScrollLineOn();
  void ScrollPixels(Point);

  // ---- What text objects need
  void SetPrintDevice(CDC*) override;
  void SetDeviceWindow(CWnd*) override;
  QMDrawContext& GetDisplayDC() override;
  void SetAreaBounds(const Rect&, std::optional<int32_t> lineWidth = {}) override;
  Rect GetAreaBounds() const override;
  void SetPageColor(Color) override;
  void Draw(const Rect& device, QMDrawContext&, bool onPageColour) override;
  void SetEditMode() override;
  void SetDisplayMode() override;
  void SetHiliteStates(bool on) override;
  void SetEngineBackColor(Color) override;
  TextRange GetSelection() const override;
  void SetSelection(TextRange) override;
  bool ScrollToView() override;
  ErrorCode PrepareUndoForFormat(UndoState&) override;
  int32_t GetTextSize() const override;
  ErrorCode Insert(std::string_view) override;
  ErrorCode PasteRtf(std::string_view) override;
  ErrorCode PasteHtml(std::string_view) override;
  ErrorCode ImportFile(const std::string& path, std::optional<std::string_view> block) override;
  Ref<RDRichTextDocument> CopySelection() const override;
  Run ReadRun(int32_t& offset, int32_t end) const override;
  FontKey GetFontAndStyle() const override;
  void SetDefaultFont(const FontKey&) override;
  void ApplyFontDescription(const FontCharFormat&) override;
  void SetTextColor(Color) override;
  void SetCharSpacing(int32_t) override;
  int32_t GetNumPars() const override;
  TextRange GetParagraphRange(int32_t paragraph) const override;
  ErrorCode GetParagraphFormat(int32_t paragraph, ParagraphFormat&) const override;
  void SetAlignment(int32_t) override;
  void SetIndent(Indent, int32_t) override;
  void SetLineSpacing(int32_t, VRLineSpacingType) override;
  void ReplaceTabs(std::span<const RDTabStop>) override;
  int32_t GetNumLines() const override;
  int32_t GetTotalTextHeight() const override;
  int32_t GetFirstLineAscent() const override;
  std::vector<RDFieldElement*> GetFieldElements() const override;
  int32_t GetEmbedCount() const override;
  Embed GetEmbedAt(int32_t number) const override;
  ErrorCode InsertFieldWithUndo(RDFieldElement&, Size, int32_t descent, UndoState*,
                                bool noScrolling) override;
  void DeleteField(const RDFieldElement&) override;
  void SnapOutOfEmbed(int32_t& offset) const override;

 private:
  RDRichTextEditor() = default;
  friend class RDEngineUndoState;
  ErrorCode prepareUndo(EngineUndoVerb, const int32_t* data, UndoState&);
  ErrorCode CaptureEmbeds(EngineUndoVerb, RDEngineUndoState&) const;
  void RecordAllEmbeds(RDEngineUndoState&) const;
  ErrorCode prepareUndoForKey(char32_t key, UndoState&);
  void movePage(EngineScroll);
  void select(TextRange, bool draw);  // The second place is where the caret stands.
  int32_t movingEnd() const;          // of a selection that keys extend
  int32_t fixedEnd() const;
  void extendTo(int32_t place);
  TextRange lineOf(int32_t offset) const;
  ErrorCode paste(EngineDocument* target, TextRange copied) const;  // Replaces the target's selection.
  EngineEmbedRef* embedAt(int32_t offset) const;                    // null if none begins there
  std::vector<EngineEmbedRef*> embeds() const;

  const EngineUse use_;
  EngineDocument* document_ = nullptr;
  HWND window_ = 0;  // which shows the text; 0: none
  EngineScale zoom_{1, 1};
  TextRange selection_;                // as it was last read back from the engine
  int32_t anchor_ = 0;                 // where a selection began that keys or the mouse extend
  EngineEmbedRef* clicked_ = nullptr;  // remembered until the next key, or a click elsewhere
  bool selectsWords_ = false;          // from a double click until the button is released
  bool pointerReady_ = false;          // false until the button that began the editing is released
  bool scrolled_ = false;
  bool wasMultiLine_ = false;
};

RDRichTextEditor& editorOf(const RDTextObject&);  // which must have one (EnsureEngineDocument)

}  // namespace vr
