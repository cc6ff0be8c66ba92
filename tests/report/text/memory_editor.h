// An editor that keeps its text in a list and shows nothing. Of HTML it knows "<p>", which ends a paragraph.
#pragma once
#include "framework/base/text.h"
#include "framework/draw/draw_context.h"
#include "text_tools.h"

namespace vr::textTest {

// Holds a document as a row of cells, one for each character, and answers the editor's calls from
// that row without any layout. Inserting goes through put, which copies the typing style into a
// new cell and moves the caret on, so SetSelection has to come before an insertion that belongs
// elsewhere. A field takes two cells, "[" and "]", that share one reference. Paragraphs are not
// stored: ends finds the "\r" cells, and the format in such a cell is the one that counts for its
// paragraph. The row keeps one closing cell behind the text, which the searches and counts rely
// on.
class MemoryEditor : public RDRichTextDocument {
 public:
  // The member's initializer does the installing: SetFactory hands back the factory that was there
  // before, and the destructor puts that one back. Nested instances therefore have to end in
  // reverse order, as scopes do.
  struct Installed {  // while it lives, text objects get this editor
    Factory before = SetFactory([](Ref<RDRichTextDocument>& made) -> ErrorCode {
      made = makeRef<MemoryEditor>();
      return 0;
    });
    ~Installed() { SetFactory(before); }
  };

  // The text replaces what lies in the range. Since SetSelection clips, a range beyond the text
  // appends.
  void type(TextRange at, std::string_view text) {
    SetSelection(at);
    must(Insert(text));
    changed = true;
  }

  void SetPrintDevice(CDC*) override {}
  void SetDeviceWindow(CWnd*) override {}
  QMDrawContext& GetDisplayDC() override { return display_; }
  void SetAreaBounds(const Rect& area) override { area_ = area; }
  Rect GetAreaBounds() const override { return area_; }
  void SetPageColor(Color) override {}
  void Draw(const Rect&, QMDrawContext&, bool) override {}
  void SetEditMode() override {}
  void SetDisplayMode() override {}
  void SetHiliteStates(bool) override {}
  void SetEngineBackColor(Color) override {}
  TextRange GetSelection() const override { return selection_; }
  void SetSelection(TextRange r) override {
    // Both ends are clipped to the text, so the closing cell can't be selected or erased. In a
    // text of 3 characters {1, 99} becomes {1, 3}.
    selection_ = {std::min(r.begin, GetTextSize()), std::min(r.end, GetTextSize())};
  }
  bool ScrollToView() override { return false; }
  ErrorCode PrepareUndoForFormat(std::unique_ptr<RDRichTextUndoState>& undo) override {
    undo = std::make_unique<RDRichTextUndoState>();
    return 0;
  }

  int32_t GetTextSize() const override { return int32_t(cells_.size() - 1); }
  ErrorCode Insert(std::string_view text) override {
    eraseSelection();
    // nextCharacter moves the position on by a whole UTF-8 character, so the loop has no step of
    // its own and one cell never holds part of a character.
    for (size_t at = 0; at < text.size();) put(nextCharacter(text, at), nullptr);
    return 0;
  }
  // A fixed word stands in for the contents, so a test can tell that this way was taken.
  ErrorCode PasteRtf(std::string_view) override { return Insert("rich"); }
  ErrorCode PasteHtml(std::string_view html) override {
    std::string text(html);
    // "a<p>b" is inserted as "a\rb", which makes two paragraphs; other tags would stay in the text
    // as they are.
    QMString::Replace(text, "<p>", "\r");
    return Insert(text);
  }
  ErrorCode ImportFile(const std::string&, std::optional<std::string_view> block) override {
    return block ? PasteHtml(*block) : error::notSupported;
  }
  Ref<RDRichTextDocument> CopySelection() const override {
    auto copy = makeRef<MemoryEditor>();
    copy->typing_ = typing_;
    // The cells go in front of the copy's own closing cell. A last paragraph that was selected
    // without its "\r" therefore has the default format in the copy.
    copy->cells_.insert(copy->cells_.begin(), cells_.begin() + selection_.begin,
                        cells_.begin() + selection_.end);
    return copy;
  }

  Run ReadRun(int32_t& offset, int32_t end) const override {
    // At the end of the range there is no cell to describe, so the run is empty and has the typing
    // style.
    const Cell& first = offset < end ? cell(offset) : typing_;
    Run run{"", first.font, first.colour, first.spacing, first.field.get()};
    // A field is a run of its own with no text, and the offset jumps over its cells. Otherwise the
    // offset stops at the first cell of another style, ready for the next call.
    if (run.field) offset += RDFieldElement::kCharacters;
    for (; !run.field && offset < end && cell(offset).sameStyle(first); ++offset)
      appendCharacter(run.text, cell(offset).character);
    return run;
  }
  FontKey GetFontAndStyle() const override { return typing_.font; }
  void SetDefaultFont(const FontKey&) override {}
  void ApplyFontDescription(const FontCharFormat& f) override {
    style([&](Cell& c) { c.font = c.font.changedBy(f); });
  }
  void SetTextColor(Color colour) override {
    style([&](Cell& c) { c.colour = colour; });
  }
  void SetCharSpacing(int32_t spacing) override {
    style([&](Cell& c) { c.spacing = spacing; });
  }

  // A break at the very end starts no new paragraph: "a\r" has ends at 1 and 2 but counts as one,
  // while "a\rb" counts as two.
  int32_t GetNumPars() const override { return std::max(int32_t(ends().size()) - endsWithBreak(), 1); }
  TextRange GetParagraphRange(int32_t n) const override {
    // Paragraphs count from 1 and include their break. In "a\rb" the ends are 1 and 3, so the
    // second is {2, 3}; the minimum keeps the closing cell out.
    return {n > 1 ? ends()[size_t(n - 2)] + 1 : 0, std::min(ends()[size_t(n - 1)] + 1, GetTextSize())};
  }
  ErrorCode GetParagraphFormat(int32_t n, ParagraphFormat& format) const override {
    format = cell(ends()[size_t(n - 1)]).format;
    return 0;
  }
  void SetAlignment(int32_t alignment) override {
    // An alignment of 0 is stored as 1.
    reformat([&](ParagraphFormat& f) { f.alignment = std::max(alignment, 1); });
  }
  void SetIndent(Indent which, int32_t value) override {
    reformat([&](ParagraphFormat& f) { f.indent(which) = value; });
  }
  void SetLineSpacing(int32_t value, VRLineSpacingType type) override {
    reformat([&](ParagraphFormat& f) {
      f.lineSpacing = value;
      f.lineSpacingType = type;
    });
  }
  void ReplaceTabs(std::span<const RDTabStop> tabs) override {
    reformat([&](ParagraphFormat& f) { f.tabStops.assign(tabs.begin(), tabs.end()); });
  }
  // Nothing wraps here, so a paragraph is one line, and the height follows at 16 a line.
  int32_t GetNumLines() const override { return GetNumPars(); }
  int32_t GetTotalTextHeight() const override { return 16 * GetNumLines(); }
  int32_t GetFirstLineAscent() const override { return 0; }

  int32_t GetEmbedCount() const override { return int32_t(embeds().size()); }
  Embed GetEmbedAt(int32_t n) const override { return embeds()[size_t(n - 1)]; }
  ErrorCode InsertFieldWithUndo(RDFieldElement& field, Size, int32_t, std::unique_ptr<RDRichTextUndoState>*,
                                bool) override {
    eraseSelection();
    put('[', &field);
    put(']', &field);
    return 0;
  }
  void DeleteField(const RDFieldElement& field) override {
    // Both cells refer to the same field, so comparing addresses removes the pair together.
    std::erase_if(cells_, [&](const Cell& c) { return c.field.get() == &field; });
  }
  void SnapOutOfEmbed(int32_t& offset) const override {
    // The condition counts as 0 or 1: an offset between the two cells moves behind the field,
    // others stay.
    offset += cell(offset).field && cell(offset).character == ']';
  }

 private:
  struct Cell {
    char32_t character = '\r';
    FontKey font;
    Color colour{};
    int32_t spacing = 0;
    Ref<RDFieldElement> field;
    ParagraphFormat format;  // counts where a paragraph ends
    bool sameStyle(const Cell& o) const {
      // A field never matches, which ends a run of text in front of it. The paragraph format isn't
      // compared, so one run can go on across a "\r".
      return !field && font == o.font && colour == o.colour && spacing == o.spacing;
    }
  };

  const Cell& cell(int32_t i) const { return cells_[size_t(i)]; }
  bool endsWithBreak() const { return GetTextSize() && cell(GetTextSize() - 1).character == '\r'; }
  std::vector<int32_t> ends() const {
    std::vector<int32_t> found;
    // The loop includes the closing cell, so the result has at least one entry, even for an empty
    // text.
    for (int32_t i = 0; i <= GetTextSize(); ++i)
      if (cell(i).character == '\r') found.push_back(i);
    return found;
  }
  std::vector<Embed> embeds() const {
    std::vector<Embed> found;
    for (int32_t i = 0; i < GetTextSize(); ++i)
      if (cell(i).field && cell(i).character == '[') found.push_back({cell(i).field.get(), i});
    return found;
  }
  void eraseSelection() {
    cells_.erase(cells_.begin() + selection_.begin, cells_.begin() + selection_.end);
    selection_.end = selection_.begin;
  }
  void put(char32_t character, RDFieldElement* field) {
    Cell made = typing_;
    made.character = character;
    made.field = Ref<RDFieldElement>(field);
    // The format comes from the next paragraph end, so a "\r" put into the middle of a paragraph
    // gives both halves the same format. The closing cell makes sure that the search finds one.
    made.format =
        std::ranges::find(cells_.begin() + selection_.begin, cells_.end(), U'\r', &Cell::character)->format;
    cells_.insert(cells_.begin() + selection_.begin, std::move(made));
    selection_.end = ++selection_.begin;
  }
  template <class F>
  void style(F change) {
    // The typing style changes too, so with an empty selection the change applies to what is
    // inserted next.
    change(typing_);
    for (int32_t i = selection_.begin; i < selection_.end; ++i) change(cells_[size_t(i)]);
  }
  template <class F>
  void reformat(F change) {
    for (int32_t end : ends()) {
      // Changes the paragraphs from the one with the start of the selection to the one with its
      // end. In "a\rb" a caret at 0 reaches the first only, but {0, 2} also reaches the second, as
      // 2 is where that begins.
      if (end >= selection_.begin) change(cells_[size_t(end)].format);
      if (end >= selection_.end) break;
    }
  }

  CDC screen_ = CDC::forMeasuring();
  QMDrawContext display_{screen_};
  // One default cell, whose character is "\r"; the text size is then 0.
  std::vector<Cell> cells_{1};  // the last one only ends the last paragraph
  Cell typing_;
  TextRange selection_;
  Rect area_;
};

}  // namespace vr::textTest
