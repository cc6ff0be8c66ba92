// What people type into a field for a date or a time.
//
// The picture's parts are numbers, names, and the text between them. All characters typed since a part was
// chosen are kept, and read anew with each key. So Backspace takes back just what the last key did, and a
// part ends where a character has no room in it: "31/12", "3112" and "31. 12" are the same day.
//
// For the .cpp files of this folder.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/system/time.h"

class QString;

namespace vr {

class DateEntry {
 public:
  DateEntry() = default;
  explicit DateEntry(std::string_view picture);  // as for GetDateFormat (system/locale.h); eras are left out

  bool hasDate() const { return has("yMdw"); }
  bool hasTime() const { return has("hmst"); }
  void start(const SYSTEMTIME&);  // Forgets what was typed.
  SYSTEMTIME time() const;        // with what was typed so far; the 31st is the last day of a shorter month
  // The present part says nothing yet, such as the "202" of a year, or the month lacks the day.
  bool isUnfinished() const;

  void type(const QString&);      // Nothing changes where it has no place.
  void erase();                   // the last character, or all of a part that is only chosen
  void takeText(const QString&);  // a whole text, as `text` answers it; another one changes nothing
  void step(int steps);           // Counts the present part up or down.

  void endPart();                  // What is typed next takes the part's place.
  bool chooseNext(int steps = 1);  // 1 or -1; false: there is none
  void chooseFirst();
  void chooseLast();
  void choose(int position);  // the part there in the text

  QString text() const;
  struct Place {
    int begin, length;
    bool isTyped;  // else it is only chosen
  };
  Place place() const;  // of the present part in the text

 private:
  struct Part {
    char kind;               // its letter in pictures; names of days have a letter of their own
    std::u16string picture;  // of this part alone, for the toolkit's locales; or the text between two parts
  };
  struct Reading {
    SYSTEMTIME time{};  // The month may lack the day.
    int part = -1;      // where the next character goes
    size_t begin = 0;   // of that part in what was typed
  };
  struct Taken {  // what belongs to a part, of the characters from its beginning on
    size_t length = 0;
    std::optional<int> number;  // none: it needs more characters
  };

  bool has(std::string_view kinds) const;
  int neighbour(int part, int step) const;
  std::optional<Reading> read(const std::u16string& typed) const;
  Reading now() const { return read(typed_.value_or(u"")).value_or(start_); }
  Taken take(int part, std::u16string_view from, SYSTEMTIME&) const;
  static Taken takeNumber(std::u16string_view from, int least, int most, size_t digits);
  static Taken takeName(std::u16string_view from, char kind);
  size_t separators(int part, std::u16string_view from) const;
  bool isOfTwelve(const Part& hour) const;
  std::vector<std::u16string> texts() const;
  bool isTyping() const;

  std::vector<Part> parts_;
  Reading start_;                        // before what was typed
  std::optional<std::u16string> typed_;  // none: the part is chosen as it is
};

}  // namespace vr
