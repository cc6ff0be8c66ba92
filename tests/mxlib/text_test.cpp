#include <sstream>

#include "mxlib/text/message_format.h"
#include "mxlib/text/param_line_args.h"
#include "test_machine.h"

using namespace vr;

template <class String>
static String stringOf(const char* text) {
  String string;
  string.set(text);
  return string;
}

TEST_CASE_TEMPLATE("both kinds of string count, cut and change by characters", S, SString, SWideString) {
  struct {
    const char* before;
    void (*change)(S&);
    const char* after;
  } cases[] = {
      {"aä😀b", [](S& s) { s = s.getLeft(3); }, "aä😀"},
      {"aä😀b", [](S& s) { s = s.getRight(2); }, "😀b"},
      {"abc", [](S& s) { s = s.getRight(9); }, "abc"},
      {"abc", [](S& s) { s = s.getLeft(-1) + s.getRight(0) + s.getMid(10); }, ""},
      {"abcdef", [](S& s) { s = s.getMid(2, 100); }, "cdef"},
      {"a/b/c", [](S& s) { s = s.getRight(++s.findLast('/')); }, "c"},
      {"a/b/c", [](S& s) { s = s.getLeft(s.findLast('x')); }, "a/b/c"},
      {"a😀bc", [](S& s) { s = s.getSubString(s.find(U'😀'), s.find(stringOf<S>("c"))); }, "😀b"},
      {"abc", [](S& s) { s.setAt(1, U'😀'); }, "a😀c"},
      {"a😀c", [](S& s) { s.setAt(1, 'b'); }, "abc"},
      {"abc", [](S& s) { s.setAt(3, 'd'); }, "abcd"},
      {"abc", [](S& s) { s.insert(1, s); }, "aabcbc"},
      {"abc", [](S& s) { s.insert(10, U'ä'); }, "abcä"},
      {"a😀c", [](S& s) { s.remove(1); }, "ac"},
      {"abcde", [](S& s) { s.remove(4, 2); }, "abcd"},
      {"abcde", [](S& s) { s.remove(5); }, "abcde"},
      {"ab", [](S& s) { s += s; }, "abab"},
      {" \t\na à\r\v\f", [](S& s) { s.trim(); }, "a à"},
      {"   ", [](S& s) { s.trimRight(); }, ""},
      {"\u3000a\u3000", [](S& s) { s.trim(); }, S::Char::kIsWide ? "a" : "\u3000a\u3000"},
      {"Größe", [](S& s) { s.makeUpper(); }, "GRÖßE"},
      {"ÄB", [](S& s) { s.makeLower(); }, "äb"},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.before) + " to " + c.after);
    S string = stringOf<S>(c.before);
    c.change(string);
    CHECK(string == stringOf<S>(c.after));
  }

  const S damaged =
      typename S::Native{'a', typename S::Native::value_type(S::Char::kIsWide ? 0xD800 : 0xC3), 'b'};
  S same = damaged;
  same.setAt(1, damaged.getAt(1));
  CHECK(same == damaged);

  S text = stringOf<S>("a😀bc");
  CHECK(text.getNChars() == 4);
  CHECK(text.getAt(1).isDBChar());
  CHECK(text.getAt(4) == 0);
  auto position = text.find('b');
  CHECK(text.getIndex(position) == 2);
  text.remove(position);
  CHECK(*position == 'c');
  text.insert(position, 'x');
  CHECK(*position == 'x');
  CHECK(S(stringOf<S>("ab").c_str(), 5).native() == typename S::Native{'a', 'b', 0, 0, 0});
}

TEST_CASE("texts pass between the two forms, and misuse is logged") {
  TestMachine machine;
  machine.listen();
  SString narrow = "ä€";
  SWideString wide = u"ä€";
  char bytes[8] = "-------";
  char16_t units[4] = {};
  CHECK(narrow.getMultiByte(userDefaultCodePage, bytes, 5) == -1);
  CHECK(bytes == std::string("-------"));
  CHECK(narrow.getMultiByte(userDefaultCodePage, bytes, 6) == 6);
  CHECK(narrow.getWideSize() == 6);
  CHECK(wide.getWideSize() == 3);
  CHECK(narrow.getWide(userDefaultCodePage, units, sizeof units) == 6);
  CHECK(wide == units);
  CHECK(wide.getMultiByteSize(1252) == 3);
  CHECK(wide.getMultiByte(1252, bytes, sizeof bytes) == 3);
  CHECK(bytes == std::string("\xE4\x80"));
  CHECK(wide.setMultiByte(1251, "\xC4"));
  CHECK(wide == u"Д");
  CHECK(narrow.setWide(1252, u"aД"));
  CHECK(narrow.setWide(userDefaultCodePage, nullptr));
  CHECK(narrow == "a?");
  CHECK(machine.assertions().empty());

  CHECK(wide.getMultiByte(userDefaultCodePage, bytes, 1) == 1);
  CHECK(narrow.getMultiByteSize(1252) == 3);
  CHECK(narrow.getWide(userDefaultCodePage, nullptr, 9) == -1);
  SString other = "other";
  CHECK(narrow.getIndex(other.find('t')) == 2);
  CHECK(narrow.setMultiByte(userDefaultCodePage, nullptr));
  CHECK((++SStringIterator(narrow)).isAtEnd());
  CHECK(machine.assertions() == LogLines{"nBytesInBuffer >= nBytesUsed", "codePage == userDefaultCodePage",
                                         "outBuffer != 0", "iter2 == iter", "inBuffer != 0", "!isAtEnd ()"});
}

TEST_CASE("arguments take the places of their placeholders") {
  TestMachine machine;
  machine.listen();
  struct {
    const char* pattern;
    std::vector<const char*> arguments;
    const char* text;
  } cases[] = {
      {"%1 of %2", {"3", "7"}, "3 of 7"},     {"%2, %1", {"A", "B"}, "B, A"}, {"%1 and %1", {"A"}, "A and "},
      {"<%1>", {"A", "B"}, "<A>B"},           {"%3.", {"A"}, ".A"},           {"%01|%10|%1", {"A"}, "||A"},
      {"50% off, 100%", {}, "50% off, 100%"}, {"%%1 ä%1", {"A"}, "%%1 äA"},   {"%1%2", {"%2", "B"}, "%2B"}};
  for (auto& c : cases) {
    SMessageFormat message{SString(c.pattern)};
    for (auto argument : c.arguments) message << argument;
    CHECK(message.getText() == c.text);
  }
  SMessageFormat message(" %1 %2 %3 %4 %5 %6 ");
  message << int64_t(-1) << 4000000000u << 0.5 << 1234567.0 << SStringChar(U'ä') << 'x';
  CHECK(message.getTrimmedText() == "-1 4000000000 0.5 1.23457e+06 ä x");
  CHECK(SMessageFormat(message).getTrimmedText().isEmpty());
  SString text;
  CHECK(assignText(text, SMessageFormat(46103) << "a.so") == "The library a.so cannot be found or loaded.");
  CHECK(assignText(text, SMessageFormat(777) << "A"
                                             << "B") == "AB");
  CHECK(machine.assertions().empty());
}

TEST_CASE("arrays count from 0, and keys and searches can ignore case") {
  MXArray<SString> array;
  CHECK(array.Add("a") == 0);
  array.SetSize(2, "z");
  array.InsertAt(1, 2, "m");
  CHECK(std::vector(array.begin(), array.end()) == std::vector<SString>{"a", "m", "m", "z"});

  MXMap<SStringCaseInsensitive, SStringCaseInsensitive> map;
  map.SetAt("Path", "1");
  map.SetAt("PATH", "2");
  map.SetAt("name", "3");
  SStringCaseInsensitive key, value;
  SString walked;
  for (decltype(map)::Iterator i(map); i.Next(key, value);) {
    walked << key << value;
    map.SetAt(key, "changed meanwhile");
    map.SetAt("zone", "4");
  }
  CHECK(walked == "name3PATH2zone4");

  CHECK(SStringCompare("", nullptr) == 0);
  CHECK(SStringCompare("äpfel", "Birnen") < 0);
  SStringCaseInsensitive text = "İst ÄRGER";
  CHECK(text.getRight(text.find("ärg")) == "ÄRGER");
}

TEST_CASE("a parameter line has a program and switches") {
  struct {
    const char *line, *switches;
  } cases[] = {{"prog -logLevel 3", "-logLevel 3 "},
               {"prog -b -a", "-a -b "},
               {"/prog  --x  value ", "-x value "},
               {"prog file.txt /a 1 stray -A 2", "-A 2 "},
               {"prog", ""}};
  for (auto& c : cases) {
    CParamLineArgs line(c.line);
    std::ostringstream dump;
    line.Dump(dump);
    CHECK(line.GetProgramName() == "prog");
    CHECK(dump.str() == std::string("Dumping.. parameters !\n") + c.switches + "\n");
  }

  const char* given[] = {"/bin/prog", "/LOGLEVEL", "3", "-a", nullptr};
  CParamLineArgs line(4, given);
  SString value;
  CHECK(line.GetValue("logLevel", value));
  CHECK(value == "3");
  int count = 0;
  char** built = nullptr;
  line.BuildArgv(count, built);
  CHECK(LogLines(built, built + count) == LogLines{"/bin/prog", "-a", "-LOGLEVEL", "3"});
  CHECK(built[count] == nullptr);
  line.RemoveAll();
  CHECK_FALSE(line.GetValue("a", value));
}
