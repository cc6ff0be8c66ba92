// Edits of one line and of several, which the toolkit has as two widgets.
#include <QClipboard>
#include <QContextMenuEvent>
#include <QGuiApplication>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QRegularExpression>
#include <QTextBlock>

#include "platform/window/edit_peer.h"

namespace vr {

namespace {
// The toolkit selects all when the Tab key leads here, and drops the selection with the focus. It does
// neither when the focus goes to another window and comes back.
//
// It also pastes line ends, and shows them as blanks. A copied cell of a spreadsheet ends with one, and would
// be another value than the one that people see.
class LineField : public QLineEdit {
 public:
  using QLineEdit::QLineEdit;
  std::function<bool()> keepsSelection;
  void pasteAsLine() {
    if (!insertJoined(QClipboard::Clipboard)) paste();
  }

 protected:
  void keyPressEvent(QKeyEvent* e) override {
    if (!e->matches(QKeySequence::Paste) || !insertJoined(QClipboard::Clipboard)) QLineEdit::keyPressEvent(e);
  }
  void mouseReleaseEvent(QMouseEvent* e) override {
    if (e->button() != Qt::MiddleButton || !insertJoined(QClipboard::Selection))
      QLineEdit::mouseReleaseEvent(e);
  }
  void contextMenuEvent(QContextMenuEvent* e) override {
    QMenu* menu = createStandardContextMenu();
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (QAction* a : menu->actions())
      if (a->text().startsWith(tr("&Paste"))) {
        disconnect(a, nullptr, this, nullptr);
        connect(a, &QAction::triggered, this, &LineField::pasteAsLine);
      }
    menu->popup(e->globalPos());
  }
  void focusInEvent(QFocusEvent* e) override {
    QFocusEvent withWindow(e->type(), Qt::ActiveWindowFocusReason);
    QLineEdit::focusInEvent(keepsSelection() ? &withWindow : e);
  }
  void focusOutEvent(QFocusEvent* e) override {
    QFocusEvent withWindow(e->type(), Qt::ActiveWindowFocusReason);
    QLineEdit::focusOutEvent(keepsSelection() ? &withWindow : e);
  }

 private:
  // False: it is a single line, which the toolkit inserts well.
  bool insertJoined(QClipboard::Mode from) {
    static const QRegularExpression lineEnd("[\\r\\n\\x{2028}\\x{2029}]");
    const QString copied = QGuiApplication::clipboard()->text(from);
    if (isReadOnly() || !copied.contains(lineEnd)) return false;
    insert(copied.split(lineEnd, Qt::SkipEmptyParts).join(u' '));
    return true;
  }
};

struct LinePeer : EditPeer {
  Hosted<LineField>* line;

  explicit LinePeer(const Creation& c) : EditPeer(c) {
    line = attach<LineField>(c);
    // A program's subclass asks for this by an answer without DLGC_HASSETSEL.
    line->keepsSelection = [this] {
      return object && !(send(WM_GETDLGCODE) & DLGC_HASSETSEL);
    };
    line->setMaxLength(1 << 30);  // in place of the toolkit's 32767
    line->setReadOnly(style & ES_READONLY);
    line->setEchoMode(style & ES_PASSWORD ? QLineEdit::Password : QLineEdit::Normal);
    line->setAlignment((style & ES_CENTER  ? Qt::AlignHCenter
                        : style & ES_RIGHT ? Qt::AlignRight
                                           : Qt::AlignLeft) |
                       Qt::AlignVCenter);
    // A combo box puts the chosen row into its field; that is no change of the text.
    bool inCombo = parent() && parent()->className == "COMBOBOX";
    QObject::connect(line, inCombo ? &QLineEdit::textEdited : &QLineEdit::textChanged, line,
                     [this] { changed(); });
  }

  std::string text() const override { return fromQt(line->text()); }
  void setText(std::string_view t) override { line->setText(qt(t)); }
  QString content() const override { return line->text(); }
  Range selection() const override {
    if (line->hasSelectedText()) return {line->selectionStart(), line->selectionEnd()};
    return {line->cursorPosition(), line->cursorPosition()};
  }
  void select(Range r) override {
    if (r.start == r.end)
      line->setCursorPosition(r.start);
    else
      line->setSelection(r.start, r.end - r.start);
  }
  void insert(const QString& t) override { line->insert(t); }
  void setReadOnly(bool on) override { line->setReadOnly(on); }
  bool modified() const override { return line->isModified(); }
  void setModified(bool on) override { line->setModified(on); }
  intptr_t onClipboard(uint32_t message) override {
    switch (message) {
      case WM_CUT: line->cut(); break;
      case WM_COPY: line->copy(); break;
      case WM_PASTE: line->pasteAsLine(); break;
      case WM_CLEAR: line->del(); break;
      case WM_UNDO: line->undo(); break;
    }
    return 1;
  }

  intptr_t answer(const Msg& m) override {
    switch (m.id) {
      case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS | DLGC_HASSETSEL;
      case EM_GETLINECOUNT: return 1;
      case EM_LINEINDEX:
      case EM_LINEFROMCHAR: return 0;
      case EM_SETPASSWORDCHAR:
        style = m.wParam ? style | ES_PASSWORD : style & ~ES_PASSWORD;
        line->setEchoMode(m.wParam ? QLineEdit::Password : QLineEdit::Normal);
        return 0;
      case EM_GETPASSWORDCHAR: return style & ES_PASSWORD ? '*' : 0;
    }
    return EditPeer::answer(m);
  }
};

std::shared_ptr<Peer> makeEdit(const Creation& c) {
  if (c.style & ES_MULTILINE) return std::make_shared<LinesPeer<LinesField>>(c);
  return std::make_shared<LinePeer>(c);
}
}  // namespace

extern const ControlClass kEditClass{"EDIT", makeEdit, makeObject<CEdit>};

void CEdit::GetSel(int& start, int& end) {
  SendMessage(EM_GETSEL, uintptr_t(&start), intptr_t(&end));
}
void CEdit::SetSel(int start, int end, bool noScroll) {
  SendMessage(EM_SETSEL, uintptr_t(start), end);
  if (!noScroll) SendMessage(EM_SCROLLCARET);
}
void CEdit::ReplaceSel(std::string_view text, bool canUndo) {
  std::string ended(text);
  SendMessage(EM_REPLACESEL, canUndo, intptr_t(ended.c_str()));
}

}  // namespace vr
