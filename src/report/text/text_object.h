// Rich text: paragraphs of runs and embedded fields.
//
//   165 { 158, simple text, suppress if duplicated, suppress blank lines, most lines, paragraphs }
//         parts   each paragraph   166
//   167 { 165 }   the same   168        in a cell of a cross-tab
//
// The paragraphs are what is shown and saved. While there is an editor's document, setters change both, and
// what was typed comes back by SyncParagraphsFromEngine. The bodies lie in the files that the headings name.
#pragma once
#include "report/objects/report_object.h"
#include "report/text/field_element.h"
#include "report/text/paragraph_array.h"
#include "report/text/rich_text_document.h"

namespace vr {

class RDTextObject : public RDReportObject, public Pooled<RDTextObject, 8192> {
 public:
  // ---- The text (text_object.cpp)
  RDTextObject();
  explicit RDTextObject(RDSection*);  // The new object has no paragraphs yet.
  // The resolved copy, for export: it takes over paragraphs that were formatted for a record.
  RDTextObject(const RDTextObject& source, RDParagraphArray&& formatted);
  ~RDTextObject() override;
  static std::unique_ptr<RDTextObject> CreateWithText(RDSection*, std::string_view, LogicalFont*, Color = {});
  static ErrorCode CreateForSection(std::unique_ptr<RDTextObject>&, RDSection*);
  const ObjectKind& kind() const override { return kTextObjectKind; }

  const RDParagraphArray& GetParagraphs() const { return paragraphs_; }
  RDParagraph& AddParagraph(std::unique_ptr<RDParagraph>);
  // Moves all its paragraphs into `target`.
  void SetParagraphsOwner(RDParagraphArray& target, RDReportObject* owner);

  // "[]" stands for a field, unless paragraphs with the values are given.
  std::string GetText(bool lineFeeds = false, const RDParagraphArray* formatted = nullptr) const;
  ErrorCode SetText(std::string_view);
  int32_t GetCharacterCount() const;
  TextRange GetParagraphRange(int32_t paragraph) const;
  bool IsSinglePlainRun() const;  // Also called IsSimpleSingleLine.
  bool IsSingleFieldElement() const;
  // One line of one run, as far as the editor knows. Such a text does not keep the editor's document.
  bool simpleText = false;

  bool GetSuppressIfDuplicated() const { return suppressIfDuplicated_.get(); }
  bool GetStoredSuppressIfDuplicated() const { return suppressIfDuplicated_.design(); }
  void SetSuppressIfDuplicated(bool on) { suppressIfDuplicated_.set(on, inFormatEvent()); }
  uint16_t GetMaxNumberOfLines() const { return maxNumberOfLines_.get(); }  // 0: no limit
  uint16_t GetStoredMaxNumberOfLines() const { return maxNumberOfLines_.design(); }
  void SetMaxNumberOfLines(uint16_t most) { maxNumberOfLines_.set(most, inFormatEvent()); }
  bool suppressEmbeddedFieldBlankLines = false;

  // What a format event has set, until ClearFormattingState.
  const std::optional<std::string>& GetResolvedText() const { return eventText_; }
  const RDFontColour* GetFontColourOverride() const { return eventLook_ ? &*eventLook_ : nullptr; }
  std::optional<int32_t> GetAlignmentOverride() const { return eventAlignment_; }
  void ClearFormattingState() override;
  // Whether the last printing may have shown another text.
  bool MayDifferFromLast() const { return HasFieldElements() || eventText_ || lastWasOfEvent_; }

  // ---- The fields, from 0 in the order of the text
  std::vector<RDFieldElement*> GetFieldElements() const;
  int32_t GetFieldElementCount() const;
  RDFieldElement* GetFieldElement(int32_t index) const;  // Answers null if there is none.
  RDFieldElement* GetFieldRange(int32_t index, TextRange&) const;
  // Becomes the owner of all fields in its paragraphs. Also called ResetEngineState.
  void RebuildFieldIndex();
  void DeleteFieldElement(int32_t index);
  void DeleteFieldElementPtr(RDFieldElement&);

  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
  void OnDefaultFormatsChanged() override;
  ErrorCode UpdateAfterChange() override;
  ErrorCode SetSection(RDSection*) override;
  void GetUsedFields(FieldCollector&, FieldWalk) const override;
  bool HasFieldElements() const override;
  bool IsMultiLineCapable() const override;
  bool IsRecordDependent() const override;

  // ---- Attributes (text_attributes.cpp). Getters read the first paragraph, setters change all.
  int32_t GetHorAlignment() const;
  void SetHorAlignment(int32_t);
  int32_t GetIndentValue(Indent) const;
  void SetParagraphIndent(Indent, int32_t);
  void GetLineSpacing(int32_t& value, VRLineSpacingType&) const;
  void SetLineSpacing(int32_t value, VRLineSpacingType);
  int32_t GetCharacterSpacing() const;
  ErrorCode SetCharacterSpacing(int32_t);

  LogicalFont* GetFontAt(int32_t position) const;
  LOGFONT GetLogFontAt(int32_t position) const;  // its height is the size
  Color GetTextColourAt(int32_t position) const;
  void SetTextFont(LogicalFont*);
  void SetTextColour(Color);
  bool ApplyCharFormat(const FontCharFormat&);  // Answers false if no such font can be had.
  bool ApplyCharFormatToSelectedFields(const FontCharFormat&, Color);
  const RDFontColour* GetFontColour() const override { return GetFirstFontColour(); }
  const RDFontColour* GetFirstFontColour() const;
  void SetFirstFontColour(const RDFontColour&);
  void SetFirstTextColour(Color);

  // ---- Layout (text_layout.cpp). Without formatted paragraphs, these work on its own.
  void SetRect(const Rect&) override;
  void InvalidateLayout() override;
  std::optional<Size> GetNaturalSize() const override;
  std::optional<int32_t> GetBaseline() const override;
  void AdjustMinimumSize(Size&) const override;
  bool CanMove() const override { return !IsInGridSectionHeading(); }
  bool CanMoveHorizontally() const override { return !IsInGridSectionHeading(); }
  bool CanMoveVertically() const override { return !IsInGridSectionHeading(); }
  Size ResizeForFont(const LogicalFont&) const;  // the size that it should have in that font

  Size GetTextRoom() const;  // inside the insets, along and across the lines
  int32_t MeasureText();     // Answers the height of the text.
  bool IsMultiline() const;  // Nobody calls it.
  // Makes paragraphs in which the fields are replaced by their values. The result is null after a failure.
  ErrorCode BuildFormattedParagraphs(const TextRecord&, Ref<RDParagraphArray>&) const;
  // Another text in the format of its first paragraph and the font of its first run, or in the font given.
  Ref<RDParagraphArray> BuildResolvedParagraphs(std::string text, const RDFontColour* = nullptr) const;
  bool BreakAllParagraphs(LineRoom, RDParagraphArray* formatted = nullptr);
  uint32_t GetTotalLineCount(const RDParagraphArray* formatted = nullptr) const;
  // With `useLimit`, a range without a limit ends at the maximum number of lines.
  int32_t GetLinesHeight(const RDParagraphArray* formatted, bool useLimit, LineRange) const;
  LinesThatFit GetLinesThatFit(int32_t available, LineRange, int32_t printed,
                               const RDParagraphArray* formatted = nullptr) const;
  // Makes the lines that are missing for the box; formatted paragraphs keep the width that they have.
  void DrawParagraphs(QMDrawContext&, const Rect& box, const TextDrawing& = {}, bool fillAll = false,
                      RDParagraphArray* formatted = nullptr);
  ErrorCode SaveFormattedLines(QMTSLVStream&, const RDParagraphArray* formatted = nullptr, LineRange = {},
                               std::optional<int32_t> alignment = {}) const;
  bool DrawContent(QMDrawContext&, Point offset, std::optional<Color> text) override;

  ErrorCode CreateFormattedObject(std::unique_ptr<PFFormattedObject>&, DSRecordReader&) override;
  uint16_t GetExportKind() const override;
  ErrorCode WriteBounds(QMTSLVStream&) override;

  // ---- The editor's document (text_editing.cpp)
  RDRichTextDocument* GetEngineDocument() const { return engine_.get(); }
  void SetEngineDocument(Ref<RDRichTextDocument> document) { engine_ = std::move(document); }
  ErrorCode EnsureEngineDocument();            // Makes it of the paragraphs, if there is none.
  ErrorCode EnsureEngineDocumentLoaded();      // For edits: simpleText is cleared too.
  ErrorCode EnsureEngineDocumentForEditing();  // Tells the user too if the library is missing.
  void ReleaseEngineDocument();                // Releases it only if the text is simple.
  ErrorCode SyncParagraphsFromEngine();
  // Whoever changes paragraphs by themselves reads them back first, if a window edits them, and gives them to
  // the editor afterwards.
  ErrorCode ReadBackEdits();
  ErrorCode OnParagraphsChanged();
  RDPaigeManager* GetPaigeManager() const;
  static void LinkFieldElements(RDRichTextDocument&, RDTextObject* owner);
  // Inserting replaces the editor's selection.
  ErrorCode InsertElementIntoEngine(RDParagraphElement&);  // text or a field, with its look
  ErrorCode InsertFieldIntoEngine(RDFieldElement&, std::unique_ptr<RDRichTextUndoState>* = nullptr);
  // For a selection that a person has made: where it ends inside a field, that field counts whole.
  ErrorCode InsertFieldAtSelection(RDFieldElement&, std::unique_ptr<RDRichTextUndoState>* = nullptr);

  // Each beginning needs its end; one that fails needs none. The rectangle is the text's, in the window.
  ErrorCode BeginInPlaceEdit(CWnd&, const Rect* client = nullptr);
  void EndInPlaceEdit(CWnd* = nullptr);
  bool IsInEditHighlight() const { return editHighlight_; }
  void SetEditHighlight(bool on);  // Shows or hides the selection and the caret.
  void StartHighlight(CWnd*);      // The same in this window,
  void StopHighlight();            // and then in none.
  // Sets the colour behind the text: its own, or else that of its section. Where neither has one it is white,
  // but while the text is edited that of a window (`selected`), or of the space behind windows.
  void SetEngineBackColour(bool editing, bool selected);
  void SetWindowArea(const Rect& pixels);  // where a window shows the text, before its zoom
  void SetEditArea(const Rect&);           // Also called SetEngineRect.
  void SetEngineSelection(TextRange);

  // ---- The clipboard, and imports (text_clipboard.cpp)
  // An empty text that its section does not know, and that takes no name from the report.
  static std::unique_ptr<RDTextObject> makeTemporary(RDSection*);
  static uint16_t GetOwnClipboardFormat();
  using RDReportObject::CopyToDataSource;
  // Copies the editor's selection; without an editor, all of the text.
  ErrorCode CopyToDataSource(COleDataSource&);
  std::unique_ptr<RDTextObject> CopySelectionObject() const;  // null without an editor
  // Format 0 takes the best that is offered.
  ErrorCode PasteFromDataObject(const DataObject&, uint16_t format = 0);
  ErrorCode WriteParagraphs(QMArchive&) const;
  ErrorCode ReadParagraphs(QMArchive&);  // appends all of them, or none
  ErrorCode ImportText(std::string_view, VRTextFormat, const RDFontColourInstance* = nullptr);
  // Imports the block, or else the file: at a position above 0, otherwise in place of the selection.
  ErrorCode ImportFromGlobal(const std::string& path, std::optional<std::string_view> block,
                             int32_t position);
  // Appends the paragraphs of an RTF or HTML value that the owner shows.
  static ErrorCode ImportParagraphs(std::string_view, VRTextFormat, const RDFontColourInstance&,
                                    RDReportObject& owner, RDParagraphArray&);

  // ---- Stored forms (text_object_stream.cpp)
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&, const DataObject*, RDSection*) override;

 protected:
  ErrorCode SaveFields(QMTSLVStream&) override;
  ErrorCode LoadFromStream(QMTSLVStream&) override;
  ErrorCode SaveParts(QMTSLVStream&) override;
  ErrorCode LoadParts(QMTSLVStream&, RDSection*) override;

  FontManager* fonts() const;
  LogicalFont* newTextFont() const;
  void startWith(std::string_view text, LogicalFont*, Color);

 private:
  void replaceParagraphs(RDParagraphArray&&);
  void deleteField(RDFieldElement&);  // Deletes it in the editor too.
  RDParagraphElement* firstElement() const;
  RDParagraphElement* elementAt(int32_t position) const;
  const RDFontColour* lookAt(int32_t position) const;
  const ParagraphFormat& firstFormat() const;
  const RDParagraphArray& ownOr(const RDParagraphArray* formatted) const;
  uint16_t rotation() const;
  Rect textRect() const;
  void discardLines();
  void fitEditor();
  void report(ErrorCode) const;

  void setDesignAlignment(int32_t);
  void setDesignColour(Color);
  ErrorCode replaceEmbeds(TextRange, const std::function<void(RDFieldElement&)>& change);

  bool isBeingEdited() const { return editHighlight_ || editDepth_; }
  ErrorCode loadEngineDocument();
  ErrorCode loadParagraphs();
  ErrorCode loadParagraph(const RDParagraph&, bool isLast);
  ErrorCode readEngineRuns(int32_t number, RDParagraph&);
  ErrorCode takeIntoOwnReport(RDFieldElement&);
  Color backColour(Color otherwise) const;
  ErrorCode pasteThroughEngine(ErrorCode (RDRichTextDocument::*paste)(std::string_view), std::string_view);

  ErrorCode readyToStore();
  ErrorCode checkCounts() const;
  ErrorCode transferOptions(FieldSink&, bool all = true);  // else the two of the oldest archives
  static void complete(RDParagraphArray&, RDReportDefinition*);

  RDParagraphArray paragraphs_;
  uint16_t storedParagraphs_ = 0;  // The count of paragraphs, kept between reading its record and its parts.
  Overridable<bool> suppressIfDuplicated_;
  Overridable<uint16_t> maxNumberOfLines_;
  std::optional<std::string> eventText_;
  bool lastWasOfEvent_ = false;  // The last printing had an `eventText_`.
  std::optional<RDFontColour> eventLook_;
  std::optional<int32_t> eventAlignment_;

  Ref<RDRichTextDocument> engine_;
  TextRange savedSelection_;
  uint16_t editDepth_ = 0;
  bool editHighlight_ = false;
};

class RDTextObjectInCrossTab : public RDTextObject {
 public:
  struct CellFormat {
    int32_t alignment;
    const RDReportObjectFormat& object;
    FontKey font;
    Color colour;
  };
  RDTextObjectInCrossTab() = default;
  explicit RDTextObjectInCrossTab(RDReportObject& grid);
  static std::unique_ptr<RDTextObjectInCrossTab> CreateInCrossTabCell(RDReportObject& grid, std::string_view,
                                                                      const CellFormat* = nullptr);
  const ObjectKind& kind() const override { return kTextInCrossTabKind; }

  RDReportObject* GetOwningGridObject() const override;
  bool CanMove() const override { return false; }
  void SetSize(Size) override;  // Asks the grid, which sets width and height.
  // Also called CreateFormattedObjectForCell.
  ErrorCode CreateFormattedObject(std::unique_ptr<PFFormattedObject>&, DSRecordReader&) override;

  ErrorCode LoadRecordsInCrossTab(QMTSLVStream&, RDReportObject& grid);  // Reads from its record 167 on.
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  ErrorCode SaveFields(QMTSLVStream&) override;
  ErrorCode LoadFromStream(QMTSLVStream&) override;
};

}  // namespace vr
