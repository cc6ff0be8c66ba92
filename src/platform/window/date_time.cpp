#include "platform/window/date_time.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QCalendarWidget>
#include <QDateTimeEdit>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QStyleOptionComboBox>

#include "platform/system/locale.h"
#include "platform/window/controls.h"
#include "platform/window/date_entry.h"
#include "platform/window/internal.h"
#include "platform/window/wheel.h"

namespace vr {

namespace {
QDateTime moment(const SYSTEMTIME& t) {
  return {QDate(t.wYear, t.wMonth, t.wDay), QTime(t.wHour, t.wMinute, t.wSecond, t.wMilliseconds), Qt::UTC};
}
SYSTEMTIME moment(QDate d, QTime t) {
  return {uint16_t(d.year()), uint16_t(d.month()),  uint16_t(d.dayOfWeek() % 7), uint16_t(d.day()),
          uint16_t(t.hour()), uint16_t(t.minute()), uint16_t(t.second()),        uint16_t(t.msec())};
}

// The toolkit's field shows a moment and its calendar. What is typed is the entry's affair.
class Field : public QDateTimeEdit {
 public:
  explicit Field(QWidget* parent = nullptr) : QDateTimeEdit(parent) {
    turnWithKeyboardOnly(*this);
    lineEdit()->installEventFilter(this);
    // The toolkit would look for parts of its own at the cursor.
    disconnect(lineEdit(), &QLineEdit::cursorPositionChanged, this, nullptr);
    connect(lineEdit(), &QLineEdit::textChanged, this, &Field::takeText);
    connect(this, &QDateTimeEdit::dateTimeChanged, this, [this](const QDateTime& t) {
      if (t != entered_) restart();  // The calendar or the program has set it.
    });
  }

  void setPicture(std::string_view picture) {
    entry_ = DateEntry(picture);
    setDisplayFormat(!entry_.hasTime()  ? "yyyy-MM-dd"
                     : entry_.hasDate() ? "yyyy-MM-dd HH:mm:ss"
                                        : "HH:mm:ss");
    restart();
  }

 protected:
  // ---- what the toolkit asks
  QString textFromDateTime(const QDateTime& t) const override {
    if (t == entered_) return entry_.text();
    DateEntry other = entry_;
    other.start(moment(t.date(), t.time()));
    return other.text();
  }
  QDateTime dateTimeFromText(const QString&) const override { return dateTime(); }
  QValidator::State validate(QString&, int&) const override { return QValidator::Acceptable; }
  StepEnabled stepEnabled() const override { return StepUpEnabled | StepDownEnabled; }

  // ---- what people do
  void keyPressEvent(QKeyEvent* event) override {
    if (opensCalendar(*event)) return openCalendar();
    const QString text = event->text();
    const bool isShifted = event->modifiers() & Qt::ShiftModifier;
    switch (event->key()) {
      case Qt::Key_Left: return change([&] { entry_.chooseNext(-1); });
      case Qt::Key_Right: return change([&] { entry_.chooseNext(); });
      case Qt::Key_Home: return isShifted ? lineEdit()->selectAll() : change([&] { entry_.chooseFirst(); });
      case Qt::Key_End: return isShifted ? lineEdit()->selectAll() : change([&] { entry_.chooseLast(); });
      case Qt::Key_Backspace:
      case Qt::Key_Delete: return erase();
      // Enter, and Alt with a button's access key, press a button without taking the focus from here.
      case Qt::Key_Return:
      case Qt::Key_Enter:
        if (showsOther()) return restart();
        [[fallthrough]];
      case Qt::Key_Alt: endPart();
    }
    if (event->matches(QKeySequence::Cut)) {
      lineEdit()->copy();
      return erase();
    }
    if (!text.isEmpty() && text[0].isPrint() && !(event->modifiers() & Qt::AltModifier))
      return change([&] { enter(text); });
    QAbstractSpinBox::keyPressEvent(event);
  }
  bool event(QEvent* event) override {
    if (event->type() != QEvent::InputMethod) return QDateTimeEdit::event(event);
    auto& composed = *static_cast<QInputMethodEvent*>(event);
    const QString text = composed.commitString();
    composed.setCommitString({});
    const QSignalBlocker quiet(lineEdit());
    QDateTimeEdit::event(event);
    if (!text.isEmpty()) enter(text);
    if (composed.preeditString().isEmpty()) change([] {});  // Else the next character is being composed.
    return true;
  }
  bool focusNextPrevChild(bool next) override {
    endPart();
    if (!entry_.chooseNext(next ? 1 : -1)) return QAbstractSpinBox::focusNextPrevChild(next);
    show();
    return true;
  }
  void stepBy(int steps) override {
    endPart();
    entry_.step(steps);
    setDateTime(moment(entry_.time()));
    restart();
  }
  void wheelEvent(QWheelEvent* event) override { QAbstractSpinBox::wheelEvent(event); }
  void focusInEvent(QFocusEvent* event) override {
    QAbstractSpinBox::focusInEvent(event);
    if (keepsAll(*event)) return;
    if (event->reason() == Qt::BacktabFocusReason)
      entry_.chooseLast();
    else if (!isBrief(*event))
      entry_.chooseFirst();
    show();
  }
  void focusOutEvent(QFocusEvent* event) override {
    if (!keepsAll(*event)) {
      if (event->reason() == Qt::MouseFocusReason && showsOther() && isClickUsingDate())
        qApp->installEventFilter(this);
      endPart();
      restart();
    }
    QAbstractSpinBox::focusOutEvent(event);
  }
  void mousePressEvent(QMouseEvent* event) override {
    endPart();  // The calendar opens with the date that was typed.
    // The calendar lost the keys while this field was disabled. A field for a time alone has none.
    if (QCalendarWidget* const calendar = calendarWidget()) calendar->setFocus();
    QDateTimeEdit::mousePressEvent(event);
  }
  // Who clicks on the month means to type another one.
  bool eventFilter(QObject* watched, QEvent* event) override {
    const auto* const mouse = dynamic_cast<const QMouseEvent*>(event);
    // The click that took the focus, up to its end: a list also follows a mouse that moves on it.
    if (mouse && watched->isWidgetType() && watched != lineEdit()) {
      if (!mouse->buttons()) qApp->removeEventFilter(this);
      setFocus(Qt::ActiveWindowFocusReason);  // The present part stays chosen.
      return true;
    }
    if (watched != lineEdit() || !mouse || mouse->button() != Qt::LeftButton)
      return QDateTimeEdit::eventFilter(watched, event);
    if (event->type() == QEvent::MouseButtonPress) endPart();
    const bool isTwice = event->type() == QEvent::MouseButtonDblClick;
    if (isTwice || (event->type() == QEvent::MouseButtonRelease && !isAllSelected())) {
      const bool hasSelection = lineEdit()->hasSelectedText();
      entry_.choose(hasSelection ? lineEdit()->selectionStart() : lineEdit()->cursorPosition());
      show();
    }
    return isTwice;
  }

 private:
  // People confirm what they see, not a former date in place of "2/3/202" or of one out of the range. So
  // Enter and a click that would use the date only show it then.
  bool showsOther() const { return entry_.isUnfinished() || moment(entry_.time()) != dateTime(); }
  // On the dialog's default button, or on a list, whose next row may put another value into this field.
  static bool isClickUsingDate() {
    const QWidget* const clicked = QApplication::focusWidget();
    const auto* const button = qobject_cast<const QPushButton*>(clicked);
    return (button && button->isDefault()) || qobject_cast<const QAbstractItemView*>(clicked);
  }
  // Whether a key opens the calendar, as in every field with an arrow beside it.
  bool opensCalendar(const QKeyEvent& event) const {
    const bool isAltDown = event.key() == Qt::Key_Down && event.modifiers() & Qt::AltModifier;
    return calendarPopup() && calendarWidget() && (isAltDown || event.key() == Qt::Key_F4);
  }
  // The toolkit opens it for a click on the arrow only.
  void openCalendar() {
    QStyleOptionComboBox field;
    field.initFrom(this);
    field.editable = true;
    const QPoint arrow =
        style()->subControlRect(QStyle::CC_ComboBox, &field, QStyle::SC_ComboBoxArrow, this).center();
    QMouseEvent press(QEvent::MouseButtonPress, arrow, mapToGlobal(arrow), Qt::LeftButton, Qt::LeftButton,
                      Qt::NoModifier);
    mousePressEvent(&press);
  }
  bool isAllSelected() const { return lineEdit()->selectedText() == lineEdit()->text(); }
  // A menu, the calendar or another window has the focus meanwhile.
  static bool isBrief(const QFocusEvent& event) {
    return event.reason() == Qt::PopupFocusReason || event.reason() == Qt::ActiveWindowFocusReason;
  }
  // The menu copies the whole date, or replaces it by the clipboard's.
  bool keepsAll(const QFocusEvent& event) const { return isBrief(event) && isAllSelected(); }

  void show() {
    const DateEntry::Place part = entry_.place();
    const QSignalBlocker quiet(lineEdit());
    lineEdit()->setText(entry_.text());
    if (!hasFocus()) return;
    lineEdit()->setSelection(part.begin, part.length);
    if (part.isTyped) lineEdit()->setCursorPosition(part.begin + part.length);
  }
  // After each change the value is what was typed, or the former one while that is out of the range.
  template <class F>
  void change(F&& edit) {
    edit();
    show();
    const QDateTime t = moment(entry_.time());
    const bool isAllowed = t.isValid() && t >= minimumDateTime() && t <= maximumDateTime();
    entered_ = isAllowed ? t : former_;
    setDateTime(entered_);
  }
  void restart() {
    former_ = entered_ = dateTime();
    entry_.start(moment(date(), time()));
    show();
  }
  void endPart() {
    change([&] { entry_.endPart(); });
  }
  // Who types over the whole date begins with its first part.
  void enter(const QString& text) {
    if (isAllSelected()) entry_.chooseFirst();
    entry_.type(text);
  }
  void erase() {
    change([&] {
      if (isAllSelected()) entry_.chooseFirst();
      entry_.erase();
    });
  }
  // The clipboard and screen readers change the text. It stays as it was where it is no date then.
  void takeText(const QString& text) {
    change([&] { entry_.takeText(text); });
  }

  DateEntry entry_;
  QDateTime former_, entered_;
};

struct DatePeer : Peer {
  Hosted<Field>* field;
  QDate date = QDate::currentDate();
  QTime time = QTime::currentTime();
  TimeRange range;

  explicit DatePeer(const Creation& c) : Peer(c) {
    field = attach<Field>(c);
    field->setTimeSpec(Qt::UTC);  // no hour is missing
    field->setCalendarPopup(!(style & DTS_UPDOWN));
    actsOnCharacters = true;
  }
  void made() override {
    usePicture("");
    QObject::connect(field, &QDateTimeEdit::dateTimeChanged, field, [this] { changed(); });
  }
  bool shows(QDateTimeEdit::Sections s) const { return field->displayedSections() & s; }

  void usePicture(std::string_view picture) {
    uint32_t usual = (style & DTS_TIMEFORMAT) == DTS_TIMEFORMAT ? LOCALE_STIMEFORMAT
                     : style & DTS_LONGDATEFORMAT               ? LOCALE_SLONGDATE
                                                                : LOCALE_SSHORTDATE;
    std::string own =
        picture.empty() ? GetLocaleInfo(LOCALE_USER_DEFAULT, usual).value_or("") : std::string(picture);
    quietly(*this, [&] {
      field->setPicture(own);
      limit();
      show();
    });
  }
  void limit() {
    if (shows(QDateTimeEdit::DateSections_Mask)) {
      field->setMinimumDate(range.min ? moment(*range.min).date() : QDate(1601, 1, 1));
      field->setMaximumDate(range.max ? moment(*range.max).date() : QDate(9999, 12, 31));
      date = std::clamp(date, field->minimumDate(), field->maximumDate());
    } else {
      field->setMinimumTime(range.min ? moment(*range.min).time() : QTime(0, 0));
      field->setMaximumTime(range.max ? moment(*range.max).time() : QTime(23, 59, 59, 999));
    }
  }
  void show() {
    if (shows(QDateTimeEdit::DateSections_Mask)) field->setDate(date);
    if (shows(QDateTimeEdit::TimeSections_Mask)) field->setTime(time);
  }
  void changed() {
    if (quiet) return;
    if (shows(QDateTimeEdit::DateSections_Mask)) date = field->date();
    if (shows(QDateTimeEdit::TimeSections_Mask)) time = field->time();
    NMDATETIMECHANGE n{{}, moment(date, time)};
    notifyParent(n, DTN_DATETIMECHANGE);
  }
  bool put(const SYSTEMTIME& t) {
    QDateTime to = moment(t);
    bool dates = shows(QDateTimeEdit::DateSections_Mask);
    if (!to.isValid() || (dates ? to.date() < field->minimumDate() || to.date() > field->maximumDate()
                                : to.time() < field->minimumTime() || to.time() > field->maximumTime()))
      return false;
    date = to.date();
    time = to.time();
    quietly(*this, [&] { show(); });
    return true;
  }

  // As somebody types it, but in a form that does not depend on the regional settings.
  bool typed(const QString& t) {
    QDate d = QDate::fromString(t.left(10), Qt::ISODate);
    QTime at = QTime::fromString(d.isValid() ? t.mid(11) : t, Qt::ISODate);
    if (d.isValid()) field->setDate(d);
    if (at.isValid()) field->setTime(at);
    return d.isValid() || at.isValid();
  }

  void color(int what, Color c) {
    QCalendarWidget* calendar = field->calendarWidget();
    if (!calendar) return;
    auto* title = calendar->findChild<QWidget*>("qt_calendar_navigationbar");
    QWidget* of = title && (what == MCSC_TITLEBK || what == MCSC_TITLETEXT) ? title : calendar;
    // In the order of the MCSC_ numbers.
    static constexpr QPalette::ColorRole kRoles[] = {QPalette::Window,    QPalette::Text,
                                                     QPalette::Highlight, QPalette::HighlightedText,
                                                     QPalette::Base,      QPalette::PlaceholderText};
    if (what < 0 || what >= int(std::size(kRoles))) return;
    for (QWidget* w : of == title ? of->findChildren<QWidget*>() + QList{of} : QList{of}) {
      QPalette p = w->palette();
      p.setColor(kRoles[what], qt(c));
      w->setPalette(p);
    }
  }

  std::string text() const override { return fromQt(field->text()); }
  void setText(std::string_view) override {}  // Programs set a moment, not a text.

  intptr_t answer(const Msg& m) override {
    switch (m.id) {
      case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS;
      case EM_SETSEL: field->selectAll(); return 0;
      case EM_REPLACESEL: return typed(qt(reinterpret_cast<const char*>(m.lParam)));
      case DTM_GETSYSTEMTIME: *reinterpret_cast<SYSTEMTIME*>(m.lParam) = moment(date, time); return 0;
      case DTM_SETSYSTEMTIME: return put(*reinterpret_cast<const SYSTEMTIME*>(m.lParam));
      case DTM_GETRANGE: *reinterpret_cast<TimeRange*>(m.lParam) = range; return 0;
      case DTM_SETRANGE:
        range = *reinterpret_cast<const TimeRange*>(m.lParam);
        return quietly(*this, [&] { limit(); });
      case DTM_SETFORMAT: usePicture(reinterpret_cast<const char*>(m.lParam)); return 1;
      case DTM_SETMCCOLOR: color(int(m.wParam), Color(m.lParam)); return 0;
    }
    return Peer::answer(m);
  }
};
}  // namespace

extern const ControlClass kDateClass{"SysDateTimePick32", makePeer<DatePeer>, makeObject<CDateTimeCtrl>};

SYSTEMTIME CDateTimeCtrl::GetTime() const {
  SYSTEMTIME t;
  const_cast<CDateTimeCtrl*>(this)->SendMessage(DTM_GETSYSTEMTIME, 0, intptr_t(&t));
  return t;
}
TimeRange CDateTimeCtrl::GetRange() const {
  TimeRange r;
  const_cast<CDateTimeCtrl*>(this)->SendMessage(DTM_GETRANGE, 0, intptr_t(&r));
  return r;
}
void CDateTimeCtrl::SetFormat(std::string_view picture) {
  SendMessage(DTM_SETFORMAT, 0, intptr_t(std::string(picture).c_str()));
}

}  // namespace vr
