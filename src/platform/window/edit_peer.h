// The edits' side of the toolkit, for .cpp files that add something to them.
#pragma once
#include "platform/window/controls.h"
#include "platform/window/internal.h"
#include "platform/window/positions.h"

namespace vr {

struct EditPeer : Peer {
  int limit = 0;  // How many characters the user can type; 0 sets no limit.

  explicit EditPeer(const Creation& c) : Peer(c) { actsOnCharacters = true; }

  struct Range {
    int start, end;
  };
  virtual QString content() const = 0;
  virtual Range selection() const = 0;  // in the toolkit's units (positions.h)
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
    // The first notification may have ended the window.
    if (notifyParent(EN_UPDATE)) notifyParent(EN_CHANGE);
  }

  bool isFull() const override { return limit && fromToolkit(content(), int(content().size())) >= limit; }
  // What the user types, as the styles and the limit let it through.
  void act(const Msg& m, Event& e) override {
    // Control characters and Delete are not typed into the text.
    if (m.id != WM_CHAR || m.wParam < ' ' || m.wParam == 0x7F) return Peer::act(m, e);
    Range s = selection();
    if (s.start == s.end && isFull()) {
      notifyParent(EN_MAXTEXT);
      return MessageBeep();
    }
    if (style & ES_NUMBER && (m.wParam < '0' || m.wParam > '9')) return MessageBeep();
    auto& key = *static_cast<QKeyEvent*>(e.toolkit);
    QString typed = style & ES_UPPERCASE   ? key.text().toUpper()
                    : style & ES_LOWERCASE ? key.text().toLower()
                                           : key.text();
    // The widget gets the same key with the letters that the style allows.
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
        // The answer holds both positions too, in 16 bits each.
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

// A field of several lines. Without this override the toolkit would end the program when someone pastes from
// an empty clipboard.
class LinesField : public QPlainTextEdit {
 public:
  using QPlainTextEdit::QPlainTextEdit;

 protected:
  void insertFromMimeData(const QMimeData* pasted) override {
    if (pasted && !pasted->formats().isEmpty()) QPlainTextEdit::insertFromMimeData(pasted);
  }
};

// The peer of an edit of several lines, over a LinesField or a class that derives from it.
template <class Widget>
struct LinesPeer : EditPeer {
  Hosted<Widget>* lines;

  explicit LinesPeer(const Creation& c) : EditPeer(c) {
    lines = attach<Widget>(c);
    lines->setReadOnly(style & ES_READONLY);
    lines->setTabChangesFocus(true);
    lines->setLineWrapMode(style & ES_AUTOHSCROLL ? QPlainTextEdit::NoWrap : QPlainTextEdit::WidgetWidth);
    QObject::connect(lines, &QPlainTextEdit::textChanged, lines, [this] { changed(); });
  }

  std::string text() const override { return withLineEnds(content()); }
  void setText(std::string_view t) override { lines->setPlainText(withoutLineEnds(t)); }
  // toPlainText() would turn no-break spaces into blanks.
  QString content() const override {
    return lines->document()
        ->toRawText()
        .replace(QChar::ParagraphSeparator, u'\n')
        .replace(QChar::LineSeparator, u'\n');
  }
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

}  // namespace vr
