#include "platform/window/date_time.h"

#include <QCalendarWidget>
#include <QDateTimeEdit>
#include <QKeyEvent>
#include <QLineEdit>

#include "platform/system/locale.h"
#include "platform/window/controls.h"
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

// The toolkit's pictures write the half of the day as AP. Eras it does not know.
QString toolkitPicture(std::string_view p) {
  std::string out;
  bool quoted = false;
  for (size_t i = 0; i < p.size(); ++i) {
    quoted ^= p[i] == '\'';
    if (quoted || (p[i] != 't' && p[i] != 'g'))
      out += p[i];
    else if (p[i] == 't' && !out.ends_with("AP"))
      out += "AP";
  }
  return qt(out);
}

class Field : public QDateTimeEdit {
 public:
  explicit Field(QWidget* parent = nullptr) : QDateTimeEdit(parent) {
    turnWithKeyboardOnly(*this);
    lineEdit()->installEventFilter(this);
  }
  QLineEdit* line() const { return lineEdit(); }

 protected:
  // Who clicks on the month means to type another one: beside "12" there is no room for a 2.
  bool eventFilter(QObject* watched, QEvent* event) override {
    if (watched == lineEdit() && event->type() == QEvent::MouseButtonPress) completeParts();
    if (watched == lineEdit() && event->type() == QEvent::MouseButtonRelease) selectSection();
    return QDateTimeEdit::eventFilter(watched, event);
  }
  // After "12" the day follows by itself. The "/" that people type all the same must not lead to the year,
  // nor the blank of "5. 12. 2025". Any such character ends a part: beside "1" a refused "." would let "2"
  // follow.
  void keyPressEvent(QKeyEvent* event) override {
    const QString text = event->text();
    // Of the "03" that shows a typed "3" no "0" may be left.
    if (event->key() == Qt::Key_Backspace && currentSection() == DaySection && day_ == 3) {
      day_ = 0;
      return setSelectedSection(DaySection);
    }
    // Nor may one of the "0000" that shows a year's "0": no other digit has room there.
    if (event->key() == Qt::Key_Backspace && currentSection() == YearSection &&
        sectionText(YearSection) == "0000")
      return setSelectedSection(YearSection);
    const bool isSeparator = !text.isEmpty() && text[0].isPrint() && !text[0].isLetterOrNumber();
    // Who types over the whole date begins with its first part.
    if (!text.isEmpty() && text[0].isDigit() && lineEdit()->selectedText() == lineEdit()->text())
      setSelectedSection(sectionAt(0));
    static constexpr int kPartEnds[] = {Qt::Key_Return, Qt::Key_Enter, Qt::Key_Alt, Qt::Key_Left,
                                        Qt::Key_Right,  Qt::Key_Up,    Qt::Key_Down};
    if (std::ranges::count(kPartEnds, event->key())) completeParts();
    if (takeHour(text) || (hasMovedOn_ && isSeparator)) return;
    if (event->key() == Qt::Key_Alt) interpretText();  // A button's access key takes no focus from here.
    const Section before = currentSection();
    typed_ = (lineEdit()->hasSelectedText() ? QString() : typed_) + text;
    if (isSeparator && currentSectionIndex() + 1 < sectionCount())
      focusNextPrevChild(true);
    else if (!takeDay(text) && !takeHalf(text))
      QDateTimeEdit::keyPressEvent(event);
    if (!text.isEmpty()) hasMovedOn_ = currentSection() != before;  // Shift has no text, for one.
    showDay();
    // The "4" of "24" is refused where the years end before 2400, and the "5" of "05" beside a "0000".
    const QString year = sectionText(YearSection);
    if (before == YearSection && (year.size() == 1 || year == "0000") && completeYear(typed_))
      standBehind(YearSection);
    if (event->key() == Qt::Key_Home || event->key() == Qt::Key_End) selectSection();
  }
  void stepBy(int steps) override {
    day_ = 0;
    completeHour();
    QDateTimeEdit::stepBy(steps);
  }
  bool focusNextPrevChild(bool next) override {
    completeParts();
    return QDateTimeEdit::focusNextPrevChild(next);
  }
  void focusOutEvent(QFocusEvent* event) override {
    completeParts();
    day_ = 0;
    QDateTimeEdit::focusOutEvent(event);
  }

 private:
  void selectSection() {
    if (!lineEdit()->hasSelectedText()) setSelectedSection(currentSection());
  }

  void completeParts() {
    completeHour();
    completeYear(sectionText(YearSection));
  }

  // Who types "24" means 2024. The toolkit would put the former year back, without a word. Answers
  // whether it was such a year.
  bool completeYear(const QString& typed) {
    bool isNumber = false;
    const int last = typed.toInt(&isNumber), year = last + (last < 30 ? 2000 : 1900);
    if (!isNumber || typed.size() != 2 || !displayFormat().contains("yyyy")) return false;
    if (year < minimumDate().year() || year > maximumDate().year()) return false;
    setDate(date().addYears(year - date().year()));
    showDay();
    return true;
  }

  // The toolkit takes only days that the month on show has. In "31.12.2024" and "2/29/2024" the month or the
  // year follows, so such a day is kept until then.
  bool takeDay(const QString& digit) {
    const int next = currentSectionIndex() + 1;
    if (currentSection() != DaySection || next == sectionCount() || digit.isEmpty() || !digit[0].isDigit())
      return false;
    const int day = typed_.toInt(), days = date().daysInMonth();
    const bool mayGrow = typed_ == "3" && days < 30;  // to 30 or 31
    day_ = mayGrow || (day > 28 && day <= 31) ? day : 0;
    if (mayGrow) {
      setDate({date().year(), date().month(), day});
      standBehind(DaySection);
      return true;
    }
    if (day_ <= days) return false;
    setDate({date().year(), date().month(), days});
    setSelectedSection(sectionAt(next));
    return true;
  }
  // Beside AM and PM the toolkit refuses the "3" of "13:00", and takes the "0" of "20:00" for minutes.
  bool takeHour(const QString& text) {
    if (text.isEmpty()) return false;  // Shift, for one
    if (text[0].isDigit()) {
      if (currentSection() == HourSection &&
          (lineEdit()->hasSelectedText() || sectionText(HourSection).isEmpty())) {
        typedHour_ = text;
        minuteBefore_ = time().minute();
      } else if (!typedHour_.isEmpty()) {
        typedHour_ += text;
      }
      return false;
    }
    const bool endsHour = text[0].isPrint() && !text[0].isLetter();  // unlike Backspace
    if (!endsHour) typedHour_.clear();
    if (!completeHour()) return false;
    setSelectedSection(MinuteSection);
    return true;
  }
  bool completeHour() {
    const int hour = std::exchange(typedHour_, {}).toInt();
    if (!(displayedSections() & AmPmSection) || hour < 13 || hour > 23) return false;
    setTime({hour, minuteBefore_, time().second()});
    return true;
  }
  // The toolkit would wait for all of "PM", and put "AM" back without it.
  bool takeHalf(const QString& letter) {
    if (currentSection() != AmPmSection || letter.isEmpty()) return false;
    const bool isPm = locale().pmText().startsWith(letter, Qt::CaseInsensitive);
    if (isPm == locale().amText().startsWith(letter, Qt::CaseInsensitive)) return false;
    setTime({time().hour() % 12 + (isPm ? 12 : 0), time().minute(), time().second()});
    standBehind(AmPmSection);
    return true;
  }
  void standBehind(Section section) {
    setSelectedSection(section);
    lineEdit()->setCursorPosition(lineEdit()->selectionEnd());
  }
  void showDay() {
    const int day = std::min(day_, date().daysInMonth());
    if (!day_ || day == date().day()) return;
    const int cursor = lineEdit()->cursorPosition();
    const bool isSelected = lineEdit()->hasSelectedText();
    setDate({date().year(), date().month(), day});
    isSelected ? setSelectedSection(currentSection()) : lineEdit()->setCursorPosition(cursor);
  }

  bool hasMovedOn_ = false;
  QString typedHour_;  // the digits since the hour began
  int minuteBefore_ = 0;
  QString typed_;  // in the present part
  int day_ = 0;    // what was typed, if a month or year may lack it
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
      field->setDisplayFormat(toolkitPicture(own));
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
  void setText(std::string_view) override {}

  intptr_t answer(const Msg& m) override {
    switch (m.id) {
      case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS;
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
