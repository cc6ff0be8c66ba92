// Edits of one line and of several, which the toolkit has as two widgets.
#include <QClipboard>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTextBlock>

#include "platform/window/controls.h"
#include "platform/window/internal.h"
#include "platform/window/positions.h"

namespace vr {

namespace {
struct EditPeer : Peer {
  int limit = 0;  // How many characters the user can type; 0 sets no limit.

  explicit EditPeer(const Creation& c) : Peer(c) { actsOnCharacters = true; }

  struct Range {
    int start, end;
  };
  virtual QString content() const = 0;
  virtual Range selection() const = 0;  // in the toolkit's units
  virtual void select(Range) = 0;
  virtual void insert(const QString&) = 0;
  virtual void setReadOnly(bool) = 0;
  virtual bool modified() const = 0;
  virtual void setModified(bool) = 0;
  virtual intptr_t onClipboard(uint32_t message) = 0;  // WM_CUT ... WM_UNDO

  uint32_t colorKind() const override {
    return style & ES_READONLY || !widget->isEnabled() ? CTLCOLOR_STATIC : CTLCOLOR_EDIT;
  }
  void focusChanged(bool has) override { notifyParent(has ? EN_SETFOCUS : EN_KILLFOCUS); }
  void changed() {
    if (notifyParent(EN_UPDATE)) notifyParent(EN_CHANGE);
  }

  // What the user types, as the styles and the limit let it through.
  void act(const Msg& m, Event& e) override {
    if (m.id != WM_CHAR || m.wParam < ' ' || m.wParam == 0x7F) return Peer::act(m, e);
    Range s = selection();
    if (limit && s.start == s.end && fromToolkit(content(), int(content().size())) >= limit) {
      notifyParent(EN_MAXTEXT);
      return MessageBeep();
    }
    if (style & ES_NUMBER && (m.wParam < '0' || m.wParam > '9')) return MessageBeep();
    auto& key = *static_cast<QKeyEvent*>(e.toolkit);
    QString typed = style & ES_UPPERCASE   ? key.text().toUpper()
                    : style & ES_LOWERCASE ? key.text().toLower()
                                           : key.text();
    QKeyEvent changed(key.type(), key.key(), key.modifiers(), typed);
    e.toolkit = &changed;
    Peer::act(m, e);
    e.toolkit = &key;
  }

  intptr_t answer(const Msg& m) override {
    switch (m.id) {
      case EM_GETSEL: {
        Range s = selection();
        int start = fromToolkit(content(), s.start), end = fromToolkit(content(), s.end);
        if (m.wParam) *reinterpret_cast<int*>(m.wParam) = start;
        if (m.lParam) *reinterpret_cast<int*>(m.lParam) = end;
        return std::min(start, 0xFFFF) | std::min(end, 0xFFFF) << 16;
      }
      case EM_SETSEL: {
        int start = int(m.wParam), end = int(m.lParam);
        if (start < 0) {
          select({selection().end, selection().end});
          return 1;
        }
        select({toToolkit(content(), start), toToolkit(content(), end)});
        return 1;
      }
      case EM_REPLACESEL: insert(withoutLineEnds(reinterpret_cast<const char*>(m.lParam))); return 0;
      case EM_GETMODIFY: return modified();
      case EM_SETMODIFY: setModified(m.wParam); return 0;
      case EM_LIMITTEXT: limit = int(m.wParam); return 0;
      case EM_GETLIMITTEXT: return limit;
      case EM_SETREADONLY:
        style = m.wParam ? style | ES_READONLY : style & ~ES_READONLY;
        setReadOnly(m.wParam);
        return 1;
      case EM_UNDO: return onClipboard(WM_UNDO);
      case WM_CUT:
      case WM_COPY:
      case WM_PASTE:
      case WM_CLEAR:
      case WM_UNDO: return onClipboard(m.id);
    }
    return Peer::answer(m);
  }
};

// The toolkit selects all when the Tab key leads here, and drops the selection with the focus. It does
// neither when the focus goes to another window and comes back.
class LineField : public QLineEdit {
 public:
  using QLineEdit::QLineEdit;
  std::function<bool()> keepsSelection;

 protected:
  void focusInEvent(QFocusEvent* e) override {
    QFocusEvent withWindow(e->type(), Qt::ActiveWindowFocusReason);
    QLineEdit::focusInEvent(keepsSelection() ? &withWindow : e);
  }
  void focusOutEvent(QFocusEvent* e) override {
    QFocusEvent withWindow(e->type(), Qt::ActiveWindowFocusReason);
    QLineEdit::focusOutEvent(keepsSelection() ? &withWindow : e);
  }
};

struct LinePeer : EditPeer {
  Hosted<LineField>* line;

  explicit LinePeer(const Creation& c) : EditPeer(c) {
    line = attach<LineField>(c);
    line->keepsSelection = [this] {
      return object && !(send(WM_GETDLGCODE) & DLGC_HASSETSEL);
    };
    line->setMaxLength(1 << 30);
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
      case WM_PASTE: line->paste(); break;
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

struct LinesPeer : EditPeer {
  Hosted<QPlainTextEdit>* lines;

  explicit LinesPeer(const Creation& c) : EditPeer(c) {
    lines = attach<QPlainTextEdit>(c);
    lines->setReadOnly(style & ES_READONLY);
    lines->setTabChangesFocus(true);
    lines->setLineWrapMode(style & ES_AUTOHSCROLL ? QPlainTextEdit::NoWrap : QPlainTextEdit::WidgetWidth);
    QObject::connect(lines, &QPlainTextEdit::textChanged, lines, [this] { changed(); });
  }

  std::string text() const override { return withLineEnds(lines->toPlainText()); }
  void setText(std::string_view t) override { lines->setPlainText(withoutLineEnds(t)); }
  QString content() const override { return lines->toPlainText(); }
  Range selection() const override {
    QTextCursor c = lines->textCursor();
    return {c.selectionStart(), c.selectionEnd()};
  }
  void select(Range r) override {
    QTextCursor c = lines->textCursor();
    c.setPosition(r.start);
    c.setPosition(r.end, QTextCursor::KeepAnchor);
    lines->setTextCursor(c);
  }
  void insert(const QString& t) override {
    lines->insertPlainText(t);
    lines->document()->setModified(true);
  }
  void setReadOnly(bool on) override { lines->setReadOnly(on); }
  bool modified() const override { return lines->document()->isModified(); }
  void setModified(bool on) override { lines->document()->setModified(on); }
  intptr_t onClipboard(uint32_t message) override {
    switch (message) {
      case WM_CUT: lines->cut(); break;
      case WM_COPY: lines->copy(); break;
      case WM_PASTE: lines->paste(); break;
      case WM_CLEAR: lines->textCursor().removeSelectedText(); break;
      case WM_UNDO: lines->undo(); break;
    }
    return 1;
  }

  intptr_t answer(const Msg& m) override {
    QTextDocument* d = lines->document();
    switch (m.id) {
      case WM_GETDLGCODE:
        // Enter belongs to the dialog unless the style says otherwise.
        return DLGC_WANTARROWS | DLGC_WANTCHARS | DLGC_HASSETSEL |
               (m.wParam == VK_RETURN && style & ES_WANTRETURN ? DLGC_WANTALLKEYS : 0);
      case EM_GETLINECOUNT: return d->blockCount();
      case EM_LINEINDEX: {
        QTextBlock b = int(m.wParam) < 0 ? lines->textCursor().block() : d->findBlockByNumber(int(m.wParam));
        return b.isValid() ? fromToolkit(content(), b.position()) : -1;
      }
      case EM_LINEFROMCHAR: {
        int at = int(m.wParam) < 0 ? selection().start : toToolkit(content(), int(m.wParam));
        return d->findBlock(at).blockNumber();
      }
      case EM_SCROLLCARET: lines->ensureCursorVisible(); return 1;
    }
    return EditPeer::answer(m);
  }
};

std::shared_ptr<Peer> makeEdit(const Creation& c) {
  if (c.style & ES_MULTILINE) return std::make_shared<LinesPeer>(c);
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
