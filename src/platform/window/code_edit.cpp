#include "platform/window/code_edit.h"

#include <QApplication>
#include <QPainter>
#include <QSyntaxHighlighter>

#include "platform/window/edit_peer.h"

namespace vr {
namespace {

constexpr int kMarginWidth = 16;

class LineColourer : public QSyntaxHighlighter {
 public:
  explicit LineColourer(QTextDocument* d) : QSyntaxHighlighter(d) {}
  LineColouring colouring;

 protected:
  void highlightBlock(const QString& text) override {
    if (!colouring) return;
    const std::string line = fromQt(text);
    spans_.clear();
    setCurrentBlockState(colouring(line, std::max(previousBlockState(), 0), spans_));
    const bool oneUnitEach = line.size() == size_t(text.size());
    for (const ColouredSpan& s : spans_) {
      QTextCharFormat look;
      look.setForeground(qt(s.text));
      look.setBackground(qt(s.background));
      if (oneUnitEach) {
        setFormat(int(s.start), int(s.length), look);
      } else {
        const auto start = qt(std::string_view(line).substr(0, s.start)).size();
        setFormat(int(start), int(qt(std::string_view(line).substr(s.start, s.length)).size()), look);
      }
    }
  }

 private:
  std::vector<ColouredSpan> spans_;
};

struct Bookmark : QTextBlockUserData {};

class CodeField : public QPlainTextEdit {
 public:
  explicit CodeField(QWidget* parent) : QPlainTextEdit(parent) {
    setViewportMargins(kMarginWidth, 0, 0, 0);
    connect(this, &QPlainTextEdit::updateRequest, this, [this](const QRect& changed, int scrolled) {
      if (scrolled || changed.height() > fontMetrics().height() * 2) update(margin());
    });
  }

  void setTabSize(int characters) {
    tabSize_ = characters;
    setTabStopDistance(QFontMetricsF(font()).horizontalAdvance(u' ') * characters);
  }
  void setBookmark(int line, bool on) {
    QTextBlock b = document()->findBlockByNumber(line);
    if (!b.isValid()) return;
    b.setUserData(on ? new Bookmark : nullptr);
    update(margin());
  }

 protected:
  bool event(QEvent* e) override {
    const bool result = QPlainTextEdit::event(e);
    if (e->type() == QEvent::Paint) paintMargin();
    if (e->type() == QEvent::FontChange) setTabSize(tabSize_);
    return result;
  }
  // Shift and Enter end a line too; the toolkit would break it instead.
  void keyPressEvent(QKeyEvent* e) override {
    if (!e->matches(QKeySequence::InsertLineSeparator)) return QPlainTextEdit::keyPressEvent(e);
    QKeyEvent enter(e->type(), Qt::Key_Return, Qt::NoModifier, e->text());
    QPlainTextEdit::keyPressEvent(&enter);
  }

 private:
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
    painter.setBrush(QApplication::palette().highlight());
    for (QTextBlock b = firstVisibleBlock(); b.isValid(); b = b.next()) {
      const QRectF line = blockBoundingGeometry(b).translated(contentOffset());
      if (line.top() > all.height()) break;
      if (!b.userData()) continue;
      const qreal size = std::min<qreal>(line.height(), kMarginWidth) - 6;
      painter.drawRoundedRect(QRectF(all.left() + (kMarginWidth - size) / 2,
                                     all.top() + line.top() + (line.height() - size) / 2, size, size),
                              2, 2);
    }
  }

  int tabSize_ = 8;
};

struct CodePeer : LinesPeer<CodeField> {
  LineColourer* colourer;  // the document's

  explicit CodePeer(const Creation& c) : LinesPeer(c), colourer(new LineColourer(lines->document())) {
    lines->setTabChangesFocus(false);
  }
  uint32_t colorKind() const override { return 0; }  // They are not the parent's, but those of SetColours.

  intptr_t answer(const Msg& m) override {
    if (m.id == WM_GETDLGCODE)
      return DLGC_WANTARROWS | DLGC_WANTCHARS | DLGC_WANTTAB | (m.wParam == VK_RETURN ? DLGC_WANTALLKEYS : 0);
    return LinesPeer::answer(m);
  }

  QTextCursor find(const TextSearch& sought, const QTextCursor& from) const {
    QTextDocument::FindFlags how;
    how.setFlag(QTextDocument::FindBackward, !sought.down);
    how.setFlag(QTextDocument::FindCaseSensitively, sought.matchCase);
    return lines->document()->find(qt(sought.text), from, how);
  }
};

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
  CodePeer* p = codePeerOf(this);
  if (!p) return;
  p->colourer->colouring = std::move(colouring);
  quietly(*p, [&] { p->colourer->rehighlight(); });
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

void CCodeEdit::MoveCaret(CaretMove move, bool extendSelection) {
  CodePeer* p = codePeerOf(this);
  if (!p) return;
  const MoveRow& row = kMoves[int(move)];
  const int lines =
      row.byPage ? std::max(GetClientRect().height() / p->lines->fontMetrics().lineSpacing(), 1) : 1;
  QTextCursor caret = p->lines->textCursor();
  caret.movePosition(row.operation, extendSelection ? QTextCursor::KeepAnchor : QTextCursor::MoveAnchor,
                     lines);
  p->lines->setTextCursor(caret);
}

bool CCodeEdit::Find(const TextSearch& sought) {
  CodePeer* p = codePeerOf(this);
  const QTextCursor match = p ? p->find(sought, p->lines->textCursor()) : QTextCursor();
  if (match.isNull()) return false;
  p->lines->setTextCursor(match);
  return true;
}

bool CCodeEdit::IsSelected(const TextSearch& sought) const {
  CodePeer* p = codePeerOf(this);
  return p && !p->lines->textCursor().selectedText().compare(
                  qt(sought.text), sought.matchCase ? Qt::CaseSensitive : Qt::CaseInsensitive);
}

int CCodeEdit::ReplaceAll(TextSearch sought, std::string_view with) {
  CodePeer* p = codePeerOf(this);
  if (!p) return 0;
  sought.down = true;
  int count = 0;
  throughToolkit([&] {
    QTextCursor all(p->lines->document());
    all.beginEditBlock();
    for (QTextCursor match = all; !(match = p->find(sought, match)).isNull(); ++count)
      match.insertText(withoutLineEnds(with));
    all.endEditBlock();
  });
  return count;
}

std::vector<int> CCodeEdit::FindLines(TextSearch sought) const {
  std::vector<int> lines;
  CodePeer* p = codePeerOf(this);
  if (!p) return lines;
  sought.down = true;
  for (QTextCursor match(p->lines->document()); !(match = p->find(sought, match)).isNull();) {
    lines.push_back(match.blockNumber());
    match.movePosition(QTextCursor::EndOfBlock);
  }
  return lines;
}

std::vector<int> CCodeEdit::GetBookmarks() const {
  std::vector<int> lines;
  CodePeer* p = codePeerOf(this);
  if (!p) return lines;
  for (QTextBlock b = p->lines->document()->begin(); b.isValid(); b = b.next())
    if (b.userData()) lines.push_back(b.blockNumber());
  return lines;
}

void CCodeEdit::SetBookmark(int line, bool on) {
  if (CodePeer* p = codePeerOf(this)) p->lines->setBookmark(line, on);
}

}  // namespace vr
