// Combo boxes: a field or the chosen row, and a list that drops down. Field and list are windows of their
// own, so programs can subclass them; the field has the keyboard.
#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QLineEdit>
#include <QListView>
#include <QStandardItemModel>
#include <QStylePainter>
#include <QTimer>

#include "platform/window/controls.h"
#include "platform/window/list_box.h"
#include "platform/window/owner_draw.h"
#include "platform/window/wheel.h"

namespace vr {

namespace {
// The toolkit's combo box with its keys and notices put in the order that programs expect. It
// reports opening and closing through dropped, which has to be set before the list first opens. It
// also filters the events of the list's view, so keys pressed in the open list reach eventFilter
// and those on the box itself keyPressEvent.
class Combo : public QComboBox {
 public:
  using QComboBox::QComboBox;
  std::function<void(bool open)> dropped;
  void showPopup() override {
    // Said first, so that the program can still fill the list before it is shown.
    dropped(true);
    QComboBox::showPopup();
    // The list begins at the row of what has been typed, if there is one.
    if (!isEditable()) return;
    // The present row wins while its text still stands in the field, as another row may have the
    // same text. Otherwise an equal row is looked for, and with -1 none is selected.
    int row = currentText() == itemText(currentIndex()) ? currentIndex() : findText(currentText());
    row < 0 ? view()->clearSelection() : showRow(row);
  }
  void hidePopup() override {
    // Asked before the list is hidden; a call while it is closed must send no second CBN_CLOSEUP.
    bool was = view()->isVisible();
    QComboBox::hidePopup();
    // The toolkit chooses the row after this; programs expect it before.
    if (!was) return;
    closing_ = true;
    // Runs when control is back in the event loop, so the choice is reported first and CBN_CLOSEUP
    // after it. Until then closing_ marks a key that belongs to the closing list.
    QTimer::singleShot(0, this, [this] {
      closing_ = false;
      dropped(false);
    });
  }

 protected:
  // The toolkit closes the list before it delivers Enter or Escape, which would then end the dialog too.
  void keyPressEvent(QKeyEvent* e) override {
    bool closesList = e->key() == Qt::Key_Return || e->key() == Qt::Key_Enter || e->key() == Qt::Key_Escape;
    // The exchange lets just one key be swallowed; a second Enter goes on to the dialog.
    if (closesList && std::exchange(closing_, false)) return e->accept();
    // A blank within the beginning of a row, such as "is gr", goes on looking for it. Else it opens the list.
    bool looks = !isEditable() && !e->text().isEmpty() && e->text()[0].isPrint() &&
                 !(e->modifiers() & (Qt::ControlModifier | Qt::AltModifier));
    // typed_ is valid only after a letter or the like. So "is" and a quick blank go on searching,
    // while a blank pressed first, or after the interval, falls through to the toolkit.
    if (looks && e->key() == Qt::Key_Space && typed_.isValid() &&
        typed_.elapsed() < QApplication::keyboardInputInterval()) {
      typed_.start();
      return lookFor(e->text());
    }
    typed_.invalidate();
    if (looks && e->key() != Qt::Key_Space) typed_.start();
    QComboBox::keyPressEvent(e);
  }
  // Enter and Tab take the row that was chosen in the open list. Without one, what was typed stays.
  bool eventFilter(QObject* o, QEvent* e) override {
    // The toolkit takes a row already when it asks whether Enter is a shortcut.
    bool isAsked = e->type() == QEvent::ShortcutOverride;
    int key = isAsked || e->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(e)->key() : 0;
    bool isTab = !isAsked && (key == Qt::Key_Tab || key == Qt::Key_Backtab);
    bool isEnter = isEditable() && (key == Qt::Key_Return || key == Qt::Key_Enter);
    if (o == view() && !isAsked && (key == Qt::Key_Down || key == Qt::Key_Home) && beginsList(key))
      return true;
    if (o != view() || !(isTab || isEnter) || !view()->isVisible()) return QComboBox::eventFilter(o, e);
    const QModelIndex row = view()->currentIndex();
    bool isChosen = view()->selectionModel()->isSelected(row);
    if (isEnter && isChosen) return QComboBox::eventFilter(o, e);
    // Tab takes a row as Enter would: the event comes back through this filter and is passed on to
    // the toolkit, which takes the row and closes the list. If the row is already the present one,
    // the list just closes and no change is reported.
    if (isChosen && (row.row() != currentIndex() || itemText(row.row()) != currentText())) {
      QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
      QCoreApplication::sendEvent(view(), &enter);
    } else {
      hidePopup();
    }
    if (isTab) focusNextPrevChild(key == Qt::Key_Tab);
    return true;
  }

 private:
  void showRow(int row) { view()->setCurrentIndex(model()->index(row, modelColumn(), rootModelIndex())); }
  // While no row is chosen, one bears a faint frame. The toolkit would begin with the row after it.
  bool beginsList(int key) {
    if (!isEditable() || !count() || !view()->isVisible() || view()->selectionModel()->hasSelection())
      return false;
    // Down selects the framed row itself, or row 0 if the view has none; answering true keeps the
    // toolkit from going one further.
    showRow(key == Qt::Key_Home ? 0 : std::max(view()->currentIndex().row(), 0));
    return true;
  }
  void lookFor(const QString& text) {
    // The search starts from the row that is chosen, wherever the view stood last; the view adds
    // the text to the letters it got shortly before.
    showRow(currentIndex());
    view()->keyboardSearch(text);
    int row = view()->currentIndex().row();
    if (row == currentIndex()) return;
    setCurrentIndex(row);
    // setCurrentIndex does not emit this, and the program learns of the user's choice by it.
    emit activated(row);
  }

  bool closing_ = false;
  QElapsedTimer typed_;  // since the last letter that looked for a row
};

// Keeps the rows of a combo box and answers its messages. The list's peer is given the same rows,
// so both windows show one content. What the user does goes to the parent as CBN_ notices, while
// the CB_ messages are answered inside quietly.
struct ComboPeer : Peer {
  Hosted<Combo>* combo;
  Rows rows;
  Peer* field = nullptr;  // null: only rows can be chosen
  Peer* list = nullptr;

  explicit ComboPeer(const Creation& c) : Peer(c), rows(*this, ODT_COMBOBOX, c.style & CBS_SORT) {
    combo = attach<Combo>(c);
    turnWithKeyboardOnly(*combo);
    rows.model = qobject_cast<QStandardItemModel*>(combo->model());
    rows.drawn = style & (CBS_OWNERDRAWFIXED | CBS_OWNERDRAWVARIABLE);
    // Otherwise Enter would add the typed text to the list as a new row.
    combo->setInsertPolicy(QComboBox::NoInsert);
    combo->dropped = [this](bool open) {
      notifyParent(open ? CBN_DROPDOWN : CBN_CLOSEUP);
      auto* box = dynamic_cast<CComboBox*>(object);
      if (!open || !box) return;
      messageFromToolkit([box] {
        box->OnDropDown();
        return 0;
      });
    };
    QObject::connect(combo, &QComboBox::activated, combo, [this] {
      // The field loses the keyboard to the opening list, and the toolkit chooses the row of its text.
      if (combo->view()->isVisible()) return;
      if (notifyParent(CBN_SELENDOK)) notifyParent(CBN_SELCHANGE);
    });
  }

  // The list comes first and gets the combo as its filter, by which keys in it reach
  // Combo::eventFilter. The field follows only if the style allows typing.
  void made() override {
    auto l = std::make_shared<ListPeer>(Creation{combo}, &rows);
    l->className = "COMBOLBOX";
    l->own = std::make_unique<CListBox>();
    list = l.get();
    createWindow(l, {combo}, nullptr);
    combo->setView(l->list);
    l->list->installEventFilter(combo);
    rows.showIn(l->list);
    // CBS_DROPDOWNLIST is 3 and shares a bit with CBS_DROPDOWN, which is 2, so both bits must be
    // compared.
    if ((style & CBS_DROPDOWNLIST) == CBS_DROPDOWNLIST) return;
    combo->setEditable(true);
    combo->setCompleter(nullptr);
    field = createControl(*findControlClass("EDIT"), {combo}).get();
    // Takes the place of the line edit that setEditable has made, so that the field is a window
    // the program can subclass.
    combo->setLineEdit(static_cast<QLineEdit*>(field->widget));
    combo->setCompleter(nullptr);  // Each new field gets one.
  }

  int contentWidth() const override {
    if (field || rows.drawn || !rows.count()) return 0;
    constexpr int kRowsMeasured = 100;  // longer lists hold data, whose width is no matter of the layout
    int widest = 0;
    for (int i = 0; i < std::min(rows.count(), kRowsMeasured); ++i)
      widest = std::max(widest, combo->fontMetrics().horizontalAdvance(combo->itemText(i)));
    QStyleOptionComboBox o;
    o.initFrom(combo);
    return combo->style()->sizeFromContents(QStyle::CT_ComboBox, &o, {widest, 0}, combo).width();
  }
  Peer* keyboardOf() override { return field ? field : this; }
  std::string text() const override { return fromQt(combo->currentText()); }
  void setText(std::string_view t) override {
    if (field) quietly(*this, [&] { combo->setEditText(qt(t)); });
  }
  bool choose(int row) override {
    if (row < 0 || row >= rows.count()) return false;
    combo->setCurrentIndex(row);
    // Emitted by hand, so that the parent gets the notices of a user's choice.
    emit combo->activated(row);
    return true;
  }
  int rowOf(std::string_view text) const override { return rows.find(text, -1, true); }  // the whole text
  void focusChanged(bool has) override {
    // With a field, fieldSays passes these on instead, since the field has the keyboard.
    if (!field) notifyParent(has ? CBN_SETFOCUS : CBN_KILLFOCUS);
  }

  void act(const Msg& m, Event& e) override {
    if (m.id != WM_PAINT || !rows.drawn || field) return Peer::act(m, e);
    QStylePainter p(combo);
    QStyleOptionComboBox o;
    o.initFrom(combo);
    o.editable = false;
    p.drawComplexControl(QStyle::CC_ComboBox, o);
    int row = combo->currentIndex();
    QRect box = combo->style()->subControlRect(QStyle::CC_ComboBox, &o, QStyle::SC_ComboBoxEditField, combo);
    if (row < 0) return;
    drawItem(*this, p, box,
             rows.item(row, ODS_COMBOBOXEDIT | (combo->isEnabled() ? 0 : ODS_DISABLED) |
                                (combo->hasFocus() ? ODS_FOCUS : 0)));
  }

  static std::optional<RowMessage> rowMessage(uint32_t id) {
    static constexpr std::pair<uint32_t, RowMessage> kMessages[] = {
        {CB_ADDSTRING, RowMessage::Add},       {CB_INSERTSTRING, RowMessage::Insert},
        {CB_DELETESTRING, RowMessage::Delete}, {CB_RESETCONTENT, RowMessage::Reset},
        {CB_GETCOUNT, RowMessage::Count},      {CB_GETLBTEXT, RowMessage::Text},
        {CB_GETITEMDATA, RowMessage::Data},    {CB_SETITEMDATA, RowMessage::SetData},
        {CB_FINDSTRING, RowMessage::Find},     {CB_FINDSTRINGEXACT, RowMessage::FindExact}};
    for (auto& [message, what] : kMessages)
      if (message == id) return what;
    return {};
  }

  intptr_t answer(const Msg& m) override {
    if (m.id == WM_COMMAND) return fieldSays(m);
    if (m.id == WM_GETDLGCODE) return DLGC_WANTARROWS | DLGC_WANTCHARS;
    if (m.id == WM_DESTROY) rows.allDeleted();
    if (m.id < CB_GETEDITSEL || m.id > CB_SETDROPPEDWIDTH) return Peer::answer(m);
    return quietly(*this, [&]() -> intptr_t {
      auto what = rowMessage(m.id);
      if (!what) return answerCombo(m);
      // The toolkit chooses the first row that comes into an empty list.
      int before = combo->currentIndex(), count = rows.count();
      // Changing the rows can let the toolkit put a row's text into the field; this one is put
      // back below.
      std::string typed = field ? text() : "";
      intptr_t answer = rows.answer(*what, m);
      if (!count && rows.count() && before < 0) combo->setCurrentIndex(-1);
      // Of three rows with row 1 chosen, deleting row 1 leaves two, and the toolkit would choose a
      // neighbour. Here none is chosen.
      if (*what == RowMessage::Delete && rows.count() < count && before == int(m.wParam))
        combo->setCurrentIndex(-1);
      // Comes last, because setCurrentIndex(-1) empties the field as well. After a reset nothing
      // is put back.
      if (field && *what != RowMessage::Reset && rows.count() != count) combo->setEditText(qt(typed));
      return answer;
    });
  }

  // The field's parent is this combo, so its notices are passed on under the names the combo's
  // parent knows. Others end here.
  intptr_t fieldSays(const Msg& m) {
    switch (m.code()) {
      case EN_UPDATE: notifyParent(CBN_EDITUPDATE); break;
      case EN_CHANGE: notifyParent(CBN_EDITCHANGE); break;
      case EN_SETFOCUS: notifyParent(CBN_SETFOCUS); break;
      case EN_KILLFOCUS: notifyParent(CBN_KILLFOCUS); break;
    }
    return 0;
  }

  intptr_t answerCombo(const Msg& m) {
    int row = int(m.wParam);
    switch (m.id) {
      case CB_GETCURSEL:  // The toolkit keeps its row while another text is typed.
        return field && combo->currentText() != combo->itemText(combo->currentIndex())
                   ? CB_ERR
                   : combo->currentIndex();
      case CB_SETCURSEL:
        // -1 and numbers past the end both clear the choice and answer CB_ERR.
        combo->setCurrentIndex(row < rows.count() ? row : -1);
        return row >= 0 && row < rows.count() ? row : CB_ERR;
      case CB_SELECTSTRING: {
        int found = rows.find(reinterpret_cast<const char*>(m.lParam), row, false);
        if (found >= 0) combo->setCurrentIndex(found);
        return found;
      }
      case CB_SHOWDROPDOWN: m.wParam ? combo->showPopup() : combo->hidePopup(); return 1;
      case CB_GETDROPPEDSTATE: return combo->view()->isVisible();
      case CB_SETDROPPEDWIDTH: combo->view()->setMinimumWidth(row); return row;
      case CB_GETDROPPEDWIDTH: return std::max(combo->width(), combo->view()->minimumWidth());
      case CB_GETHORIZONTALEXTENT: return rows.extent;
      case CB_SETHORIZONTALEXTENT:  // The toolkit makes room for the scroll bar when the list drops down.
        combo->view()->setHorizontalScrollBarPolicy(row ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOff);
        return list->answer({LB_SETHORIZONTALEXTENT, m.wParam});
      case CB_GETITEMHEIGHT:
        return rows.count() ? combo->view()->sizeHintForRow(0) : combo->fontMetrics().height();
      case CB_SETITEMHEIGHT:
        // -1 would mean the height of the field, which is left alone.
        if (row >= 0) rows.height = int(m.lParam);
        return 0;
      case CB_GETTOPINDEX:
      case CB_SETTOPINDEX:
        // Sent to the list's window and not answered here, so a program that has subclassed it
        // sees the message.
        return list->object->SendMessage(m.id == CB_GETTOPINDEX ? LB_GETTOPINDEX : LB_SETTOPINDEX, m.wParam);
      case CB_LIMITTEXT:
      case CB_GETEDITSEL:
        return field ? field->object->SendMessage(m.id == CB_LIMITTEXT ? EM_LIMITTEXT : EM_GETSEL, m.wParam,
                                                  m.lParam)
                     : CB_ERR;
      case CB_SETEDITSEL:  // both in lParam
        // With start 0 and end -1, lParam is 0xFFFF0000: the low half gives 0, the high half is
        // 0xFFFF, and int16_t makes -1 of it again.
        return field ? field->object->SendMessage(EM_SETSEL, uintptr_t(int16_t(m.lParam)),
                                                  int16_t(m.lParam >> 16))
                     : CB_ERR;
    }
    return CB_ERR;
  }
};
}  // namespace

extern const ControlClass kComboBoxClass{"COMBOBOX", makePeer<ComboPeer>, makeObject<CComboBox>};

// ---- the object

int CComboBox::AddString(std::string_view t) {
  // The view need not end in a zero, so a copy is passed, which lives until SendMessage has
  // returned.
  return int(SendMessage(CB_ADDSTRING, 0, intptr_t(std::string(t).c_str())));
}
int CComboBox::InsertString(int index, std::string_view t) {
  return int(SendMessage(CB_INSERTSTRING, uintptr_t(index), intptr_t(std::string(t).c_str())));
}
std::string CComboBox::GetLBText(int index) const {
  std::string t;
  ask(CB_GETLBTEXT, uintptr_t(index), intptr_t(&t));
  return t;
}
uintptr_t CComboBox::GetItemData(int index) const {
  return uintptr_t(const_cast<CComboBox*>(this)->SendMessage(CB_GETITEMDATA, uintptr_t(index)));
}
int CComboBox::FindString(int after, std::string_view start) const {
  return ask(CB_FINDSTRING, uintptr_t(after), intptr_t(std::string(start).c_str()));
}
int CComboBox::FindStringExact(int after, std::string_view t) const {
  return ask(CB_FINDSTRINGEXACT, uintptr_t(after), intptr_t(std::string(t).c_str()));
}
int CComboBox::SelectString(int after, std::string_view start) {
  return ask(CB_SELECTSTRING, uintptr_t(after), intptr_t(std::string(start).c_str()));
}
void CComboBox::GetEditSel(int& start, int& end) const {
  // Set first, so that both are 0 if there is no field.
  start = end = 0;
  ask(CB_GETEDITSEL, uintptr_t(&start), intptr_t(&end));
}
bool CComboBox::SetEditSel(int start, int end) {
  // uint16_t keeps a negative start from filling the upper half with ones.
  return ask(CB_SETEDITSEL, 0, uint16_t(start) | intptr_t(uint16_t(end)) << 16) != CB_ERR;
}
CEdit* CComboBox::edit() const {
  // Null for a combo without a field, whose children include no edit.
  for (CWnd* c : children())
    if (auto* e = dynamic_cast<CEdit*>(c)) return e;
  return nullptr;
}
CListBox* CComboBox::dropDownList() const {
  for (CWnd* c : children())
    if (auto* l = dynamic_cast<CListBox*>(c)) return l;
  return nullptr;
}
bool CComboBox::OnChildNotify(const Msg& m, intptr_t& answer) {
  if (ownItem(*this, m)) {
    answer = 1;
    return true;
  }
  return CWnd::OnChildNotify(m, answer);
}

}  // namespace vr
