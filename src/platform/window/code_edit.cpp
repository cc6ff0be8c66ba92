/*
 * Shows program text in a plain text field whose lines are coloured just before they are painted.
 * CodeField keeps flags and an end state in each text block; an edit clears flags in
 * forgetColours, and the next paintEvent colours what is visible through colourLines, handing each
 * line's end state to the next line. CodePeer joins the field to the window messages, and
 * CCodeEdit reaches the field through codePeerOf, so its methods need a created window. Bookmarks
 * are flags in the same blocks, painted in a margin left of the text.
 */
#include "platform/window/code_edit.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMimeData>
#include <QPainter>
#include <QPlainTextEdit>
#include <QTextBlock>
#include <QTextLayout>

#include "platform/base/enum_size.h"
#include "platform/window/edit_peer.h"

namespace vr {
namespace {

constexpr int kMarginWidth = 16;

// The document keeps a number for each line: two flags, and above them the state at its end.
constexpr int kColoured = 1, kMarked = 2, kStateShift = 2;
int keptOf(const QTextBlock& line) {
  return std::max(line.userState(), 0);  // below 0: a new line
}
// State 3 of a coloured and marked line is kept as 3 << 2 | 2 | 1 = 15, and 15 >> 2 gives 3 again.
int stateOf(const QTextBlock& line) {
  return keptOf(line) >> kStateShift;
}
void keep(QTextBlock line, int flag, bool on) {
  line.setUserState(on ? keptOf(line) | flag : keptOf(line) & ~flag);
}

// A field that colours its lines right before they are painted: the toolkit's own highlighter repaints all of
// them whenever one has changed.
class CodeField : public LinesField {
 public:
  explicit CodeField(QWidget* parent) : LinesField(parent) {
    setViewportMargins(kMarginWidth, 0, 0, 0);
    connect(this, &QPlainTextEdit::updateRequest, this, [this](const QRect& changed, int scrolled) {
      // Where more than one line is painted anew, the marked ones may have moved.
      if (scrolled || changed.height() > fontMetrics().height() * 2) update(margin());
    });
    connect(document(), &QTextDocument::contentsChange, this, &CodeField::forgetColours);
  }

  void setColouring(LineColouring colouring) {
    colouring_ = std::move(colouring);
    // The count reaches past the last block, so last is invalid in forgetColours and the loop
    // there runs to the end of the text.
    forgetColours(0, 0, document()->characterCount());
    viewport()->update();
  }
  void setTabSize(int characters) {
    tabSize_ = characters;
    // The distance is in pixels of the present font, so event calls this again when the font
    // changes.
    setTabStopDistance(QFontMetricsF(font()).horizontalAdvance(u' ') * characters);
  }
  void setBookmark(int line, bool on) {
    const QTextBlock b = document()->findBlockByNumber(line);
    if (b.isValid()) keep(b, kMarked, on);
    update(margin());
  }

 protected:
  bool event(QEvent* e) override {
    const bool result = LinesField::event(e);
    // Painting of the field's own area arrives here, that of the text in paintEvent. The margin
    // lies outside the viewport, so it is drawn here, after the frame.
    if (e->type() == QEvent::Paint) paintMargin();
    if (e->type() == QEvent::FontChange) setTabSize(tabSize_);
    return result;
  }
  // Colours first, then paints. If several lines were coloured but only a part is painted, the
  // whole viewport is asked for again; that round finds its lines coloured and asks for no more.
  void paintEvent(QPaintEvent* e) override {
    // Lines outside the part that is being painted may have got other colours.
    if (colourLines() > 1 && e->rect() != viewport()->rect()) viewport()->update();
    LinesField::paintEvent(e);
  }
  // Shift and Enter end a line too; the toolkit would break it instead.
  void keyPressEvent(QKeyEvent* e) override {
    if (!e->matches(QKeySequence::InsertLineSeparator)) return LinesField::keyPressEvent(e);
    QKeyEvent enter(e->type(), Qt::Key_Return, Qt::NoModifier, e->text());
    LinesField::keyPressEvent(&enter);
  }

 private:
  void forgetColours(int from, int, int added) {
    QTextBlock line = document()->findBlock(from), last = document()->findBlock(from + added);
    firstPlain_ = std::min(firstPlain_, line.blockNumber());
    // The line behind new or deleted ones follows another one than before.
    const bool sameLines = line == last && document()->blockCount() == lineCount_;
    lineCount_ = document()->blockCount();
    if (!sameLines) last = last.next();
    for (; line.isValid(); line = line.next()) {
      keep(line, kColoured, false);
      if (line == last) break;
    }
  }

  // Colours what is shown, and the lines before it, unless they are coloured. Answers how many were not.
  int colourLines() {
    // Two more: the first and the last line may be seen in part.
    const int end =
        firstVisibleBlock().blockNumber() + viewport()->height() / fontMetrics().lineSpacing() + 2;
    const QTextBlock first = document()->findBlockByNumber(firstPlain_);
    int before = first.previous().isValid() ? stateOf(first.previous()) : 0, coloured = 0;
    QTextBlock line = first;
    // firstPlain_ advances with line, so the lines below the window wait until they are scrolled
    // into view.
    for (; line.isValid() && line.blockNumber() < end; line = line.next(), ++firstPlain_) {
      if (!(keptOf(line) & kColoured)) {
        const int after = colourLine(line, before);
        // Must compare before the new state is stored. If a comment opened here turns the end
        // state from 0 to 1, the next line is cleared and coloured with 1, and so on down until a
        // line ends in its former state.
        if (after != stateOf(line) && line.next().isValid()) keep(line.next(), kColoured, false);
        // The mark is kept. The state must be 0 or more, for keptOf takes a negative number for a
        // new line.
        line.setUserState(after << kStateShift | (keptOf(line) & kMarked) | kColoured);
        ++coloured;
      }
      before = stateOf(line);
    }
    if (looksChanged_) {
      const QSignalBlocker quiet(document()->documentLayout());  // What must be painted is painted anyway.
      document()->markContentsDirty(first.position(), 0);
      looksChanged_ = false;
    }
    return coloured;
  }
  int colourLine(const QTextBlock& block, int before) {
    const std::string line = fromQt(block.text());
    spans_.clear();
    const int after = colouring_ ? colouring_(line, before, spans_) : 0;
    // The toolkit counts UTF-16 units. A line of ASCII has as many as bytes; a block's length counts its end.
    const auto unitsBefore = [&, plain = line.size() == size_t(block.length() - 1)](size_t byte) {
      // In "é=1" the sign = is byte 2 but unit 1, as é takes two bytes. Only such lines need the
      // text before the byte converted.
      return int(plain ? byte : size_t(qt(std::string_view(line).substr(0, byte)).size()));
    };
    QList<QTextLayout::FormatRange> formats;
    for (const ColouredSpan& s : spans_) {
      const int start = unitsBefore(s.start);
      formats.push_back({start, unitsBefore(s.start + s.length) - start, lookOf(s)});
    }
    QTextLayout& layout = *block.layout();
    layout.setCacheEnabled(true);  // A line is measured, painted and gets the caret: shape it once for all.
    if (formats != layout.formats()) {
      layout.setFormats(formats);
      looksChanged_ = true;
    }
    return after;
  }
  QTextCharFormat lookOf(const ColouredSpan& s) const {
    QTextCharFormat look;
    look.setForeground(qt(s.text));
    const QColor background = qt(s.background);
    if (background != palette().color(QPalette::Base)) look.setBackground(background);
    return look;
  }

  QRect margin() const {
    const QRect text = viewport()->geometry();
    return {text.left() - kMarginWidth, text.top(), kMarginWidth, text.height()};
  }
  void paintMargin() {
    const QRect all = margin();
    QPainter painter(this);
    painter.setClipRect(all);
    painter.fillRect(all, palette().window());
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    // From the application's palette, because SetColours replaces the highlight in the field's
    // own.
    painter.setBrush(QApplication::palette().highlight());
    for (QTextBlock b = firstVisibleBlock(); b.isValid(); b = b.next()) {
      const QRectF line = blockBoundingGeometry(b).translated(contentOffset());
      if (line.top() > all.height()) break;
      if (!(keptOf(b) & kMarked)) continue;
      const qreal size = std::min<qreal>(line.height(), kMarginWidth) - 6;
      painter.drawRoundedRect(QRectF(all.left() + (kMarginWidth - size) / 2,
                                     all.top() + line.top() + (line.height() - size) / 2, size, size),
                              2, 2);
    }
  }

  LineColouring colouring_;
  std::vector<ColouredSpan> spans_;
  int firstPlain_ = 0;  // All lines before it are coloured.
  int lineCount_ = 1;
  bool looksChanged_ = false;  // The layout has to hear of it.
  int tabSize_ = 8;
};

struct CodePeer : LinesPeer<CodeField> {
  explicit CodePeer(const Creation& c) : LinesPeer(c) {
    lines->setTabChangesFocus(false);
    lines->setLineWrapMode(QPlainTextEdit::NoWrap);
  }
  uint32_t colorKind() const override { return 0; }  // They are not the parent's, but those of SetColours.

  intptr_t answer(const Msg& m) override {
    // wParam is the key in question. Enter is claimed wholly, so that it ends a line and not the
    // dialog; Escape, say, is left to the dialog.
    if (m.id == WM_GETDLGCODE)
      return DLGC_WANTARROWS | DLGC_WANTCHARS | DLGC_WANTTAB | (m.wParam == VK_RETURN ? DLGC_WANTALLKEYS : 0);
    return LinesPeer::answer(m);
  }

  // Begins behind the selection of from, or before it when searching backward, so a repeated
  // search does not find the same match again. Answers a null cursor when there is none.
  QTextCursor find(const CodeSearch& sought, const QTextCursor& from) const {
    QTextDocument::FindFlags how;
    how.setFlag(QTextDocument::FindBackward, !sought.down);
    how.setFlag(QTextDocument::FindCaseSensitively, sought.matchCase);
    return lines->document()->find(qt(sought.text), from, how);
  }
};

// Null if the window has no such peer; the methods below then do nothing or answer 0, false or an
// empty list.
CodePeer* codePeerOf(const CWnd* w) {
  return dynamic_cast<CodePeer*>(Peer::of(w));
}

struct MoveRow {
  QTextCursor::MoveOperation operation;
  bool byPage = false;
};
constexpr MoveRow kMoves[] = {
    // in the order of CaretMove
    {QTextCursor::Left},        {QTextCursor::Right},        {QTextCursor::Up},
    {QTextCursor::Down},        {QTextCursor::PreviousWord}, {QTextCursor::NextWord},
    {QTextCursor::StartOfLine}, {QTextCursor::EndOfLine},    {QTextCursor::Up, true},
    {QTextCursor::Down, true},  {QTextCursor::Start},        {QTextCursor::End},
};
// This guards the number of rows, not their order: a new CaretMove needs its row at the same
// place.
static_assert(std::size(kMoves) == enumSize<CaretMove>());

}  // namespace

extern const ControlClass kCodeEditClass{"CODEEDIT", makePeer<CodePeer>, makeObject<CCodeEdit>};

void CCodeEdit::SetColours(const Colours& colours) {
  CodePeer* p = codePeerOf(this);
  if (!p) return;
  QPalette look = p->lines->palette();
  look.setColor(QPalette::Text, qt(colours.text));
  look.setColor(QPalette::Base, qt(colours.background));
  look.setColor(QPalette::HighlightedText, qt(colours.selection));
  look.setColor(QPalette::Highlight, qt(colours.selectionBackground));
  p->lines->setPalette(look);
}

void CCodeEdit::SetColouring(LineColouring colouring) {
  if (CodePeer* p = codePeerOf(this)) p->lines->setColouring(std::move(colouring));
}

void CCodeEdit::SetTabSize(int characters) {
  if (CodePeer* p = codePeerOf(this)) p->lines->setTabSize(characters);
}

bool CCodeEdit::CanUndo() const {
  CodePeer* p = codePeerOf(this);
  return p && p->lines->document()->isUndoAvailable();
}
bool CCodeEdit::CanRedo() const {
  CodePeer* p = codePeerOf(this);
  return p && p->lines->document()->isRedoAvailable();
}
bool CCodeEdit::CanPaste() const {
  CodePeer* p = codePeerOf(this);
  return p && p->lines->canPaste();
}
void CCodeEdit::Redo() {
  if (CodePeer* p = codePeerOf(this)) throughToolkit([&] { p->lines->redo(); });
}

int CCodeEdit::GetCaretLine() const {
  CodePeer* p = codePeerOf(this);
  return p ? p->lines->textCursor().blockNumber() : 0;
}

void CCodeEdit::MoveCaret(CaretMove move, bool extendSelection) {
  CodePeer* p = codePeerOf(this);
  if (!p) return;
  const MoveRow& row = kMoves[int(move)];
  // A page is as many lines as fit: 400 pixels with lines of 16 make 25. At least one, so that a
  // very low window still moves the caret.
  const int lines =
      row.byPage ? std::max(GetClientRect().height() / p->lines->fontMetrics().lineSpacing(), 1) : 1;
  QTextCursor caret = p->lines->textCursor();
  caret.movePosition(row.operation, extendSelection ? QTextCursor::KeepAnchor : QTextCursor::MoveAnchor,
                     lines);
  p->lines->setTextCursor(caret);
}

bool CCodeEdit::Find(const CodeSearch& sought) {
  CodePeer* p = codePeerOf(this);
  const QTextCursor match = p ? p->find(sought, p->lines->textCursor()) : QTextCursor();
  if (match.isNull()) return false;
  p->lines->setTextCursor(match);
  return true;
}

bool CCodeEdit::IsSelected(const CodeSearch& sought) const {
  CodePeer* p = codePeerOf(this);
  return p && !p->lines->textCursor().selectedText().compare(
                  qt(sought.text), sought.matchCase ? Qt::CaseSensitive : Qt::CaseInsensitive);
}

int CCodeEdit::ReplaceAll(CodeSearch sought, std::string_view with) {
  CodePeer* p = codePeerOf(this);
  if (!p) return 0;
  sought.down = true;
  int count = 0;
  // A new cursor stands at the start of the text, so the whole of it is searched wherever the
  // caret is. The edit block makes all insertions one step to undo. Each search begins behind the
  // text just inserted, so replacing a by aa comes to an end.
  throughToolkit([&] {
    QTextCursor all(p->lines->document());
    all.beginEditBlock();
    for (QTextCursor match = all; !(match = p->find(sought, match)).isNull(); ++count)
      match.insertText(withoutLineEnds(with));
    all.endEditBlock();
  });
  return count;
}

std::vector<int> CCodeEdit::FindLines(CodeSearch sought) const {
  std::vector<int> lines;
  CodePeer* p = codePeerOf(this);
  if (!p) return lines;
  sought.down = true;
  for (QTextCursor match(p->lines->document()); !(match = p->find(sought, match)).isNull();) {
    lines.push_back(match.blockNumber());
    // Skips further matches in this line, so each line is listed once.
    match.movePosition(QTextCursor::EndOfBlock);
  }
  return lines;
}

std::vector<int> CCodeEdit::GetBookmarks() const {
  std::vector<int> lines;
  CodePeer* p = codePeerOf(this);
  if (!p) return lines;
  // The flag belongs to the block, so a bookmark moves with its line when lines are added above.
  for (QTextBlock b = p->lines->document()->begin(); b.isValid(); b = b.next())
    if (keptOf(b) & kMarked) lines.push_back(b.blockNumber());
  return lines;
}

void CCodeEdit::SetBookmark(int line, bool on) {
  if (CodePeer* p = codePeerOf(this)) p->lines->setBookmark(line, on);
}

}  // namespace vr
