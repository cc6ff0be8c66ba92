/*
 * Turns the characters typed into a date or time field into a SYSTEMTIME, and writes that time
 * back as text. The constructor cuts the picture into parts. From then on the state is a starting
 * time with its present part, and the characters typed since, if any. Questions such as the time
 * or the text read those characters again from the starting state, part by part. Ending a part
 * makes the result the new starting state, so counting a part or moving to another one ends the
 * present one first.
 */
#include "platform/window/date_entry.h"

#include <QDateTime>
#include <QLocale>
#include <set>

#include "platform/window/internal.h"

namespace vr {

namespace {
constexpr char kText = 0, kWeekday = 'w', kHalfOfDay = 't';

struct NumberKind {
  char kind;
  uint16_t SYSTEMTIME::*number;
  int least, most;
};
// The year begins at 0 so that "00" can be read as 2000; `take` refuses four zeros.
constexpr NumberKind kNumberKinds[] = {
    {'y', &SYSTEMTIME::wYear, 0, 9999}, {'M', &SYSTEMTIME::wMonth, 1, 12},
    {'d', &SYSTEMTIME::wDay, 1, 31},    {'h', &SYSTEMTIME::wHour, 0, 23},
    {'m', &SYSTEMTIME::wMinute, 0, 59}, {'s', &SYSTEMTIME::wSecond, 0, 59}};

const NumberKind* numberKind(char kind) {
  const auto* const found = std::ranges::find(kNumberKinds, kind, &NumberKind::kind);
  return found == std::end(kNumberKinds) ? nullptr : found;
}

QDate dayOf(const SYSTEMTIME& t) {
  const int days = QDate(t.wYear, t.wMonth, 1).daysInMonth();
  return {t.wYear, t.wMonth, std::min<int>(t.wDay, days)};
}

// Months come in the form used within a date and in the standalone one, which differ in some
// languages. Kinds without names give an empty list.
std::vector<std::pair<QString, int>> namesOf(char kind) {  // and their numbers
  const QLocale locale;
  if (kind == kHalfOfDay) return {{locale.amText(), 0}, {locale.pmText(), 1}};
  std::vector<std::pair<QString, int>> names;
  for (const auto form : {QLocale::LongFormat, QLocale::ShortFormat}) {
    for (int i = 1; kind == 'M' && i <= 12; ++i)
      names.insert(names.end(), {{locale.monthName(i, form), i}, {locale.standaloneMonthName(i, form), i}});
    for (int i = 1; kind == kWeekday && i <= 7; ++i) names.emplace_back(locale.dayName(i, form), i);
  }
  return names;
}
}  // namespace

DateEntry::DateEntry(std::string_view picture) {
  std::string text;
  const auto endText = [&] {
    if (!text.empty()) parts_.push_back({kText, qt(std::exchange(text, {})).toStdU16String()});
  };
  bool isQuoted = false;
  for (size_t i = 0, run = 1; i < picture.size(); i += run) {
    const char c = picture[i];
    run = 1;
    // Two quotes are one quote sign, inside quoted text and outside, so they are looked for before
    // a single one.
    if (picture.substr(i, 2) == "''") {
      text += c;
      run = 2;
    } else if (c == '\'') {
      isQuoted = !isQuoted;
    } else if (isQuoted || !strchr("yMdhHmstg", c)) {
      text += c;
    } else {
      run = std::min(picture.find_first_not_of(c, i), picture.size()) - i;
      // Without endText here, the texts on both sides of the era become one part, which
      // `separators` can match as a whole.
      if (c == 'g') continue;
      endText();
      const std::u16string own(std::min<size_t>(run, 4), char16_t(c));
      // "H" gets the kind 'h' too, but keeps its letter in the picture, by which isOfTwelve tells
      // the two apart.
      parts_.push_back(c == 't'              ? Part{kHalfOfDay, u"AP"}
                       : c == 'y'            ? Part{'y', run > 2 ? u"yyyy" : u"yy"}
                       : c == 'd' && run > 2 ? Part{kWeekday, own}
                       : c == 'H'            ? Part{'h', own}
                                             : Part{c, own});
    }
  }
  endText();
  chooseFirst();
}

bool DateEntry::has(std::string_view kinds) const {
  return std::ranges::any_of(parts_, [&](const Part& p) { return kinds.find(p.kind) != kinds.npos; });
}
bool DateEntry::isOfTwelve(const Part& hour) const {
  return hour.picture[0] == 'h' && has("t");
}

bool DateEntry::isUnfinished() const {
  const Reading r = now();
  if (r.time.wDay != time().wDay) return true;
  SYSTEMTIME ignored = r.time;
  // The "202" of a year has a length but no number, and so has an erased part no number.
  return isTyping() && !take(r.part, std::u16string_view(*typed_).substr(r.begin), ignored).number;
}
SYSTEMTIME DateEntry::time() const {
  SYSTEMTIME t = now().time;
  t.wDay = uint16_t(dayOf(t).day());
  return t;
}
void DateEntry::start(const SYSTEMTIME& t) {
  start_.time = t;
  typed_.reset();
}

// ---- reading

// Each part takes as much as has room in it. None where a character has no place in the rest of the picture,
// or follows a part that says nothing yet, such as the "0" of "05".
std::optional<DateEntry::Reading> DateEntry::read(const std::u16string& typed) const {
  Reading r = start_;
  while (r.part >= 0) {
    const std::u16string_view rest = std::u16string_view(typed).substr(r.begin);
    const Taken taken = take(r.part, rest, r.time);
    // The part that takes all the rest is the present one, complete or not. After "31/" nothing is
    // left, so it is the month, with no character of its own yet.
    if (taken.length == rest.size()) return r;
    if (taken.length && !taken.number) return {};
    // A part that took nothing is passed over and keeps its value: "/" typed on the day leads to
    // the month.
    r.begin += taken.length;
    r.begin += separators(r.part, rest.substr(taken.length));
    r.part = neighbour(r.part, 1);
  }
  return {};
}

// A part that is complete changes its number in `t`.
DateEntry::Taken DateEntry::take(int at, std::u16string_view from, SYSTEMTIME& t) const {
  const Part& part = parts_[size_t(at)];
  const NumberKind* const kind = numberKind(part.kind);
  Taken taken;
  if (part.kind == 'y') {
    // A short year before other parts ends after two digits: in yy/MM/dd, "240315" is March 15,
    // 2024. At the end of the picture it has room for four.
    taken = takeNumber(from, kind->least, kind->most, part.picture == u"yy" && neighbour(at, 1) >= 0 ? 2 : 4);
    if (taken.length == 2)  // 30 to 99 are 1930 to 1999
      *taken.number += *taken.number < 30 ? 2000 : 1900;
    else if (taken.length < 4 || taken.number == 0)
      taken.number.reset();
  } else if (kind) {
    taken = takeNumber(from, kind->least, kind->most, 2);
  }
  if (part.kind == 'h' && isOfTwelve(part)) {
    // Beside AM and PM people type "2:30", but also "14:30". Three digits are "230", and four "2030".
    const bool areThree = takeNumber(from, 0, 9999, 4).length == 3;
    // "230" is first read as 23, then as 2, which leaves "30" for the minutes. "175" stays 17, as
    // 75 is no minute.
    if (taken.number > 12 && areThree && takeNumber(from.substr(1), 0, 59, 2).length == 2)
      taken = takeNumber(from, 0, 9, 1);
    // 1 to 12 stay in the time's present half of the day: at 15:00 "2" gives 14 and "12" gives 12,
    // but at 9:00 "12" gives 0.
    if (taken.number >= 1 && taken.number <= 12) taken.number = *taken.number % 12 + (t.wHour < 12 ? 0 : 12);
  }
  if (const Taken name = takeName(from, part.kind); name.length > taken.length) taken = name;
  if (taken.number && part.kind == kHalfOfDay) t.wHour = uint16_t(t.wHour % 12 + 12 * *taken.number);
  // A weekday is taken like other names, but has no number kind and so leaves the time alone.
  if (taken.number && kind) t.*kind->number = uint16_t(*taken.number);
  return taken;
}

DateEntry::Taken DateEntry::takeNumber(std::u16string_view from, int least, int most, size_t digits) {
  Taken taken;
  int number = 0;
  // A digit that leads beyond `most` is left for the next part: "45" is day 4, then month 5. The
  // last digit must also reach `least`, so "00" is no month.
  for (; taken.length < std::min(from.size(), digits); ++taken.length) {
    const QChar c = from[taken.length];
    const int longer = number * 10 + c.digitValue();
    if (!c.isDigit() || longer > most || (taken.length + 1 == digits && longer < least)) break;
    number = longer;
  }
  if (taken.length && number >= least) taken.number = number;
  return taken;
}

// The beginning of a name is enough, where no other begins so.
DateEntry::Taken DateEntry::takeName(std::u16string_view from, char kind) {
  if (from.empty()) return {};
  const auto names = namesOf(kind);
  for (size_t length = from.size(); length > 0; --length) {
    const QChar next = length < from.size() ? from[length] : u' ';
    if (next.isLetter() || next.isMark()) continue;  // Words are not cut.
    std::set<int> found;
    for (const auto& [name, number] : names) {
      if (!name.startsWith(from.substr(0, length), Qt::CaseInsensitive)) continue;
      if (size_t(name.size()) == length) return {length, number};
      found.insert(number);
    }
    // "Ju" may be June or July: it belongs to the part, but gives no number yet. "Au" fits the
    // long and the short name of August, which the set counts once.
    if (!found.empty()) return {length, found.size() == 1 ? std::optional(*found.begin()) : std::nullopt};
  }
  return {};
}

// Between two parts people type the picture's text, its beginning, or any other signs.
size_t DateEntry::separators(int part, std::u16string_view from) const {
  const size_t next = size_t(part) + 1;
  const QStringView typed = from;
  QStringView text;
  if (next < parts_.size() && parts_[next].kind == kText) text = parts_[next].picture;
  qsizetype length = 0;
  // Letters pass only as the picture's own text. Where that is "/" and ". 12" was typed, neither
  // begins the other, and the loop below takes the ". ".
  if (typed.startsWith(text, Qt::CaseInsensitive) || text.startsWith(typed, Qt::CaseInsensitive))
    length = std::min(text.size(), typed.size());
  while (length < typed.size() && !typed[length].isLetterOrNumber()) ++length;
  return size_t(length);
}

// ---- what people do

void DateEntry::type(const QString& text) {
  const std::u16string longer = typed_.value_or(u"") + text.toStdU16String();
  if (read(longer)) typed_ = longer;
}
void DateEntry::erase() {
  if (start_.part < 0) return;
  // Empty is not the same as none: the part then shows blank, while its value is again the
  // starting one.
  typed_ = typed_.value_or(u"");
  if (!typed_->empty()) typed_->pop_back();
}

void DateEntry::takeText(const QString& text) {
  const std::u16string all = text.toStdU16String();
  std::u16string_view rest = all;
  // A copy, which replaces the time only after the last part, so a text that fails midway changes
  // nothing.
  SYSTEMTIME t = time();
  for (size_t i = 0; i < parts_.size(); ++i) {
    const std::u16string& own = parts_[i].picture;
    const bool isText = parts_[i].kind == kText;
    if (isText && !rest.starts_with(own)) return;
    const Taken taken = isText ? Taken{own.size(), 0} : take(int(i), rest, t);
    if (!taken.number) return;
    rest.remove_prefix(taken.length);
  }
  if (rest.empty()) start(t);
}

void DateEntry::step(int steps) {
  endPart();
  if (start_.part < 0) return;
  const char kind = parts_[size_t(start_.part)].kind;
  SYSTEMTIME t = time();
  if (kind == kHalfOfDay) {
    t.wHour = uint16_t(t.wHour % 12 + (steps > 0 ? 12 : 0));
  } else {
    const NumberKind& number = *numberKind(kind == kWeekday ? 'd' : kind);
    // Nothing wraps or carries over: April 30 counted up stays April 30.
    const int most = number.kind == 'd' ? dayOf(t).daysInMonth() : number.most;
    t.*number.number = uint16_t(std::clamp(t.*number.number + steps, number.least, most));
  }
  start_.time = t;
}

void DateEntry::endPart() {
  // The day stays as typed: a 31 entered in April is the 31st again once the month becomes May.
  start_ = now();
  start_.begin = 0;
  typed_.reset();
}

// ---- parts

int DateEntry::neighbour(int part, int step) const {
  // From -1 forwards this finds the first part, and from the number of parts backwards the last.
  do part += step;
  while (part >= 0 && part < int(parts_.size()) && parts_[size_t(part)].kind == kText);
  return part < int(parts_.size()) ? part : -1;
}
bool DateEntry::chooseNext(int steps) {
  endPart();
  const int next = neighbour(start_.part, steps);
  if (next >= 0) start_.part = next;
  return next >= 0;
}
void DateEntry::chooseFirst() {
  endPart();
  start_.part = neighbour(-1, 1);
}
void DateEntry::chooseLast() {
  endPart();
  start_.part = neighbour(int(parts_.size()), -1);
}
void DateEntry::choose(int position) {
  chooseFirst();
  // In "31/12", position 2 still belongs to the day, and 3 to the month.
  while (place().begin + place().length < position && chooseNext()) {
  }
}

// ---- writing

std::vector<std::u16string> DateEntry::texts() const {
  const QLocale locale;
  const Reading r = now();
  const SYSTEMTIME& t = r.time;
  const QDateTime moment(dayOf(t), QTime(t.wHour, t.wMinute, t.wSecond), Qt::UTC);
  std::vector<std::u16string> texts;
  for (const Part& part : parts_) {
    const QString picture = QString::fromStdU16String(part.picture);
    QString text = picture;
    // Each part is written alone, so an "h" without its AP would come out as 0 to 23. Hence the
    // hour is converted: 0 and 12 become 12, and 13 becomes 1.
    if (part.kind == 'd')
      text = locale.toString(QDate(2000, 1, t.wDay), picture);  // The month may lack it.
    else if (part.kind == 'h' && isOfTwelve(part))
      text = locale.toString(QTime((t.wHour + 11) % 12 + 1, 0), picture);
    else if (part.kind != kText)
      text = locale.toString(moment, picture);
    texts.push_back(text.toStdU16String());
  }
  // The typed characters stand in for the formatted value, so a lone "0" stays visible.
  if (isTyping()) texts[size_t(r.part)] = typed_->substr(r.begin);
  return texts;
}
bool DateEntry::isTyping() const {
  return typed_ && (typed_->empty() || now().begin < typed_->size());
}

QString DateEntry::text() const {
  QString all;
  for (const std::u16string& text : texts()) all += text;
  return all;
}
DateEntry::Place DateEntry::place() const {
  const auto all = texts();
  const size_t part = size_t(std::max(now().part, 0));
  Place place{0, int(part < all.size() ? all[part].size() : 0), isTyping()};
  for (size_t i = 0; i < part; ++i) place.begin += int(all[i].size());
  return place;
}

}  // namespace vr
