/*
 * Compares the stored form of formula variables and their values with bytes written out by hand,
 * and loads altered, cut and old forms to see what is refused. Variables and values are stored
 * apart: a value names its variable by index, so the variables have to be there before the values
 * are loaded. The helpers build records and turn the outcome of a load into an error code, 0 for
 * success. Most expected bytes are built from the same few records, with tests at the end for
 * subreports and for the older archive form.
 */
#include "support/stored.h"

#include "reports.h"

using namespace vr;
using namespace stored;

namespace {

constexpr uint32_t kRefused = error::unsupportedVersion.value;

// Writes a single record with the given content and stops at the first error.
std::string record(uint16_t tag, const std::string& value, uint16_t version = 0x700) {
  return asRecords([&](QMTSLVStream& stream) {
    if (auto e = stream.BeginRecord(tag, version, value.empty() ? 0 : 4)) return e;
    if (auto e = stream.WriteBytes(value.data(), value.size())) return e;
    return stream.EndRecord();
  });
}
// Texts are stored with their closing zero, which has to be added by hand here.
std::string text(std::string characters) {
  return characters + '\0';
}
// Frames the records of a value set. The header has one byte for the kind of set, then two bytes
// each for the number of values and of library states.
std::string setOf(const char* header, const std::string& records) {
  return record(55, hex(header), 0x701) + records + record(56, "", 0x701);
}

std::string savedVariables(FLFormulaInterface& host) {
  return asRecords([&](QMTSLVStream& stream) { return host.SaveVariablesTSLV(stream); });
}
uint32_t loadVariables(FLFormulaInterface& host, const std::string& bytes) {
  return fromRecords(bytes, [&](QMTSLVStream& stream) { return host.LoadVariablesTSLV(stream); });
}
std::string savedValues(ReportWithValues& report) {
  return asRecords([&](QMTSLVStream& stream) { return report.values->SaveTSLV(stream); });
}
uint32_t loadValues(ReportWithValues& report, const std::string& bytes) {
  return fromRecords(bytes, [&](QMTSLVStream& stream) { return report.values->LoadTSLV(stream); });
}

}  // namespace

TEST_CASE("Variables are stored without the local ones") {
  ReportWithValues report;
  report.compile("local numberVar i");
  // A local variable is not even counted, so the count is 0 and no variable record follows.
  CHECK(savedVariables(report) == record(278, hex("00 00")) + record(279, ""));
  report.compile("shared stringVar Größe; dateVar range array d; 0");
  // Behind the name come a byte for the type and one for the scope, 00 for shared and 01 for
  // global.
  CHECK(savedVariables(report) == record(278, hex("00 02")) + record(280, text("Größe") + hex("07 00")) +
                                      record(280, text("d") + hex("18 01")) + record(279, ""));
}

TEST_CASE("The stored form of values") {
  // The head has two bytes each for index, size and elements. Numbers are stored as hundredths,
  // 1.5 as the double 150. The size covers all elements: two time ranges take 2 * (4 + 4 + 1) =
  // 18, or 12 in hexadecimal. In the data all bounds come first and the flags follow, those of the
  // last range in front: 03 for _to_, then 00 for to. A variable without a value has size 0 and no
  // data.
  const struct {
    const char *formula, *head;  // index, size, elements
    std::string data;
  } cases[] = {
      {"numberVar x := 1.5", "00 00 00 08 00 00", hex("40 62 C0 00 00 00 00 00")},
      {"numberVar x; x", "00 00 00 00 00 00", ""},
      {"booleanVar x := true", "00 00 00 02 00 00", hex("00 01")},
      {"dateTimeVar x := #1/1/2000 0:01#", "00 00 00 08 00 00", hex("00 25 68 58 00 00 00 3C")},
      {"stringVar x := 'é'", "00 00 01 00 00 00", text("é")},
      {"stringVar range x := 'a' to_ 'b'", "00 00 02 01 00 00", text("a") + text("b") + hex("02")},
      {"stringVar array x := ['a', '']", "00 00 00 08 00 02", text("a") + text("")},
      {"timeVar range array x := [Time(0, 0, 1) to Time(0, 0, 2), Time(0, 0, 3) _to_ Time(0, 0, 4)]",
       "00 00 00 12 00 02", hex("00 00 00 01 00 00 00 02 00 00 00 03 00 00 00 04 03 00")},
  };
  for (const auto& c : cases) {
    CAPTURE(c.formula);
    ReportWithValues report;
    // The local variable comes first to show that it takes no index: x still has 0.
    report.run(std::string("local numberVar uncounted := 1;") + c.formula + "; 0");
    report.values->ValueOf(report.variable("x"));
    // Compared as hexadecimal text, so that a failure prints readable bytes.
    CHECK(hexOf(savedValues(report)) == hexOf(setOf("00 00 01 00 00", record(57, hex(c.head) + c.data))));
  }
}

TEST_CASE("Variables and values of every type survive a save and load") {
  const struct {
    std::string type, low, high;
  } scalars[] = {
      {"number", "-1.25", "7"},
      {"currency", "$0.1", "$2"},
      {"date", "Date(1, 1, 1)", "Date(2001, 3, 15)"},
      {"time", "Time(0, 0, 0)", "Time(23, 59, 59)"},
      {"dateTime", "#1/1/1999 8:00#", "#3/15/2001 14:05#"},
      {"string", "'a'", "ReplicateString('ü', 254)"},
  };
  // Booleans have no ranges and so stay out of the table.
  std::vector<std::string> assignments{"booleanVar b := true; booleanVar array ba := [false, true]"};
  std::vector<std::string> tests{"booleanVar b; booleanVar array ba; b and ba[2] and not ba[1]"};
  for (const auto& [type, low, high] : scalars) {
    const std::string word = type + "Var ", one = "one" + type, range = "range" + type,
                      array = "array" + type, ranges = "ranges" + type;
    const std::string declared = "local numberVar uncounted;" + word + one + "; shared " + word + "range " +
                                 range + ";" + word + "array " + array + ";" + word + "range array " +
                                 ranges + ";";
    // The bounds are chosen to test the flags as well. With -1.25 and 7 the range excludes -1.25
    // and includes 7, while the two open ranges include -1.25 and exclude 7. A lost or swapped
    // flag makes the matching formula false.
    assignments.push_back(declared + one + ":=" + high + ";" + range + ":=" + low + " _to " + high + ";" +
                          array + ":= [" + low + "," + high + "];" + ranges + ":= [upTo " + low +
                          ", upFrom_ " + high + "]");
    tests.push_back(declared + one + "=" + high + " and " + one + " in " + range + " and not (" + array +
                    "[1] in " + range + ") and " + array + "[2] = " + one + " and " + low + " in " + ranges +
                    " and not (" + one + " in " + ranges + ")");
  }
  ReportWithValues saved, loaded;
  for (const std::string& formula : assignments) saved.run(formula + "; 0");

  // The order matters: the values find their variables by index among those loaded here.
  REQUIRE(loadVariables(loaded, savedVariables(saved)) == 0);
  REQUIRE(loadValues(loaded, savedValues(saved)) == 0);
  for (const std::string& formula : tests) {
    CAPTURE(formula);
    CHECK(loaded.run(formula).boolean());
  }
  // Saving what was loaded must give the same bytes again.
  CHECK(savedVariables(loaded) == savedVariables(saved));
  CHECK(savedValues(loaded) == savedValues(saved));

  SUBCASE("but not a cut") {
    const std::string variables = savedVariables(saved), values = savedValues(saved);
    // Every shorter beginning has to fail, the empty one included. The variables get a new host
    // each time, whereas the values go to a report whose variables fit, so that the cut alone can
    // be the reason.
    for (size_t length = 0; length < variables.size(); ++length) {
      FLFormulaInterface host;
      CHECK(loadVariables(host, variables.substr(0, length)) != 0);
    }
    for (size_t length = 0; length < values.size(); ++length)
      CHECK(loadValues(loaded, values.substr(0, length)) != 0);
  }
}

TEST_CASE("Altered variables are refused") {
  // Type and scope must be known values, and the count must agree with the records: 2 and 65535
  // are refused where one variable follows.
  const struct {
    const char *count, *typeAndScope;
    uint32_t code;
  } cases[] = {
      {"00 01", "1B 00", 0},        {"00 01", "00 01", kRefused}, {"00 01", "08 01", kRefused},
      {"00 01", "1E 01", kRefused}, {"00 01", "01 02", kRefused}, {"00 01", "01 7F", kRefused},
      {"00 02", "01 01", kRefused}, {"FF FF", "01 01", kRefused},
  };
  for (const auto& c : cases) {
    CAPTURE(c.typeAndScope);
    FLFormulaInterface host;
    CHECK(loadVariables(host, record(278, hex(c.count)) + record(280, text("x") + hex(c.typeAndScope)) +
                                  record(279, "")) == c.code);
  }
}

TEST_CASE("Values that fit no variable are skipped, altered ones refused") {
  // The double 100, which is the number 1 in hundredths.
  const std::string one = hex("40 59 00 00 00 00 00 00");
  const auto value = [](const char* head, const std::string& data) {
    return setOf("00 00 01 00 00", record(57, hex(head) + data));
  };
  const auto state = [](const char* size) {
    return setOf("00 00 00 00 01", record(58, text("k7nmissing") + hex(size) + "abc", 0x701));
  };
  // What is sound in itself but fits no variable or library is passed over with code 0; what
  // contradicts itself is refused. In the case with size F000, 1E00 elements of 8 bytes do make
  // 61440 bytes, so the head agrees with itself, but the data holds a single number.
  const struct {
    const char* what;
    std::string bytes;
    uint32_t code;
  } cases[] = {
      {"a subreport's shared variable", value("FF FF 00 08 00 00", one), 0},
      {"an index behind the last", value("00 04 00 08 00 00", one), 0},
      {"the size of another type", value("00 01 00 08 00 00", one), 0},
      {"a null date-time in a number", value("00 00 00 08 00 00", std::string(8, '\xFF')), 0},
      {"a missing library", state("00 00 00 03"), 0},
      {"more bytes than the state has", state("7F FF FF FF"), kRefused},
      {"more values than there are", setOf("00 00 01 00 00", ""), kRefused},
      {"more elements than the size", value("00 03 00 08 FF FF", one), kRefused},
      {"more elements than there are", value("00 03 F0 00 1E 00", one), kRefused},
      {"too long a text", value("00 01 01 00 00 00", text(std::string(255, 'x'))), kRefused},
      {"unknown flags", value("00 02 00 11 00 00", one + one + hex("13")), kRefused},
      {"half a number", value("00 00 00 08 00 00", one.substr(4)), error::readPastEndOfRecord.value},
      {"a newer version", record(55, hex("00 00 00 00 00"), 0x702), kRefused},
  };
  ReportWithValues report;
  // The order gives the indexes that the heads above use: n is 0, s is 1, r is 2 and a is 3.
  report.compile("numberVar n; stringVar s; numberVar range r; numberVar array a; 0");
  for (const auto& c : cases) {
    CAPTURE(c.what);
    CHECK(loadValues(report, c.bytes) == c.code);
    // Whether skipped or refused, nothing may stay behind, which also lets all cases share one
    // report.
    for (const char* name : {"n", "s", "r", "a"}) CHECK(!report.values->ValueOf(report.variable(name)));
    CHECK(report.values->GetLibraryStates().empty());
  }
}

TEST_CASE("A subreport stores the main report's variables without an index") {
  ReportWithValues main, subreport(&main);
  // The shared variable belongs to the main report's manager. The subreport therefore stores no
  // variables of its own, and the value has FF FF in place of an index.
  subreport.run("shared booleanVar seen := true");
  // The copy is of the kind for printing, which shows as 02 in the first byte of the header.
  subreport.values = FLVariableValueSet::Create(*subreport.values, FLValueSetKind::Printing);
  subreport.values->ReplaceLibraryStates({makeRef<FLUserFunctionState>("k7nsample", "abc")});
  CHECK(savedVariables(subreport) == record(278, hex("00 00")) + record(279, ""));
  CHECK(savedValues(subreport) ==
        setOf("02 00 01 00 01", record(57, hex("FF FF 00 02 00 00 00 01")) +
                                    record(58, text("k7nsample") + hex("00 00 00 03") + "abc", 0x701)));
}

TEST_CASE("Old archives") {
  // The archive has the low byte first, so 00 05 is version 0x0500. Names have a length byte in
  // front, and é is the single byte E9.
  const auto variables = [](const char* version, const char* type) {
    return hex(version) + newClass("FLFormulaVariableManager") + hex("00 05 01 00 00 00") +
           newClass("FLFormulaVariable") + hex("00 05 02 00 01 E9") + hex(type);
  };
  const auto load = [](QMObject& object, const std::string& bytes) {
    return fromArchive(bytes, [&](QMArchive& archive) { return object.SerializeEx(archive); });
  };
  ReportWithValues report;
  CHECK(load(report, variables("01 05", "15 00")) == kRefused);
  CHECK(load(report, variables("00 05", "63 00")) == kRefused);
  // Must succeed before the value sets below are loaded, since their value belongs to this
  // variable.
  REQUIRE(load(report, variables("00 05", "15 00")) == 0);
  CHECK(report.variable("é", FLScope::Global).GetValueType() == FLValueType::StringArray);

  const std::string texts = hex("01 00 02 00 01 61 01 62");
  // Version 0x0501 adds library states behind the values, and 0x0502 is refused. Unlike the
  // records, an archive with a value for an index without a variable is refused as a whole.
  const struct {
    std::string bytes;
    uint32_t code;
  } cases[] = {
      {hex("02 05 00 00 00 00"), kRefused},
      {hex("00 05 00 00 01 00 00 00 01 00 07 00") + texts, kRefused},  // of no variable
      {hex("00 05 00 00 01 00 00 00 01 00 00 00") + texts, 0},
      {hex("01 05 00 00 01 00 00 00 01 00 00 00") + texts + hex("01 00 00 00 01 00 01 78 01 00 00 00 2A"), 0},
  };
  for (const auto& c : cases) {
    CHECK(load(*report.values, c.bytes) == c.code);
    // The refused cases come first, while the array is still empty; after a load that succeeds it
    // holds a and b.
    CHECK(report.run("stringVar array é; Join(é, '+')").text() == (c.code ? "" : "a+b"));
  }
}
