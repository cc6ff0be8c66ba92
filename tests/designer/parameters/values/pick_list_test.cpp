/*
 * Checks the text format of pick lists: reading, writing, files, and the same values in other
 * regions. A line holds a value and, after a tab, its description, while lines starting with %%%%
 * set options such as the sorting. Most checks compare either the entries as shownBy joins them or
 * the output of Write for two lists.
 */
#include "designer/parameters/values/pick_list.h"

#include "designer/parameters/values/value_text.h"
#include "support/folder.h"
#include "support/test_pch.h"
#include "support/user_in.h"

using namespace vr;

namespace {

std::string shownBy(const CPickList& list) {
  std::string shown;
  for (const ParameterDefault& entry : list.values)
    shown += "[" + GetDisplayText(list.order.type, entry) + "]";
  return shown;
}

}  // namespace

TEST_CASE("Pick lists are read") {
  // An option affects only the values read after it. In the case with two Sort lines, a goes
  // before b and c after them, then an unknown code ends the sorting and 0 stays last. A repeated
  // value gives up its earlier place and description, the last field of a line is the description,
  // and lines that do not fit the type are skipped. The split in the last bytes of Größe keeps the
  // e out of the hexadecimal escape.
  const struct {
    FieldType type;
    std::string_view file;
    const char* values;
    int method = vrNoSort;
    bool showDescriptionOnly = false;
  } cases[] = {
      {FieldType::Number, "%%%%Sort\tnd\n3\n10\r\n7", "[10.00][7.00][3.00]", vrNumericDescending},
      {FieldType::Date, "%%%%sort: by day\t \tDA\n2/1/2001\n1/5/2001", "[1/5/2001][2/1/2001]",
       kEarliestFirst},
      {FieldType::String, "a\tmiddle\tlast\n\n\t\n\tnothing\n", "[a - last][ - nothing]"},
      {FieldType::String, "a\t1\nb\t2\na\t3", "[b - 2][a - 3]"},
      {FieldType::String, "%%%%ShowDescOnly\t1\nb\n%%%%Colour\tred\na", "[b][a]", vrNoSort, true},
      {FieldType::String, "b\na\n%%%%Sort\taa\n", "[b][a]"},  // Nothing comes after the option.
      {FieldType::String, "b\n%%%%Sort\taa\na\nc\n%%%%Sort\tother\n0\n", "[a][b][c][0]"},
      {FieldType::String,
       "\xEF\xBB\xBF"
       "Größe",
       "[Größe]"},
      {FieldType::String,
       "Gr\xF6\xDF"
       "e",
       "[Größe]"},
      {FieldType::Number, "many\n1.2.3\n0.125\n$5", "[0.125]"},
      {FieldType::Currency, "$5\ttip", "[5.00 - tip]"},
      {FieldType::Boolean, "true\nmaybe\nFALSE", "[True][False]"},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.file));
    CPickList list({.type = c.type}, false);
    list.Read(c.file);
    CHECK(shownBy(list) == c.values);
    CHECK(int(list.order.method) == c.method);
    CHECK(list.showDescriptionOnly == c.showDescriptionOnly);
  }
}

TEST_CASE("A written pick list reads the same") {
  const TestFolder folder;
  CPickList list({.type = FieldType::String, .method = vrAlphanumericAscending}, true);
  const std::string longText(3000, 'x');
  // Tabs and line breaks separate fields and entries in the file, so inside texts they are written
  // as spaces. The long text must not be cut.
  list.Add({{ValueBytes::OfText("one\ttwo\nthree"), ""}, {ValueBytes::OfText(longText), "a\tb"}});
  REQUIRE(list.ExportFile(folder / "list.txt") == 0);
  CHECK(readFile(folder / "list.txt") ==
        "%%%%Sort\taa\r\n%%%%ShowDescOnly\t1\r\none two three\r\n" + longText + "\ta b\r\n");

  // Starts without sorting and with false, so both settings must come from the file.
  CPickList other({.type = FieldType::String}, false);
  REQUIRE(other.ImportFile(folder / "list.txt") == 0);
  CHECK(other.Write() == list.Write());
  // A failed import must leave the list as it was, which the last check confirms.
  CHECK(other.ImportFile(folder / "missing.txt") != 0);
  CHECK(other.ExportFile(folder / "missing/list.txt") != 0);
  CHECK(other.Write() == list.Write());
}

TEST_CASE("A pick list has the same values in another region") {
  const struct {
    FieldType type;
    // Numbers and currencies are held in hundredths, so 123450 is 1234.50. Times are seconds:
    // 80000 is 22 hours, 13 minutes and 20 seconds.
    ValueBytes value;
    const char* written;  // in Germany
  } cases[] = {
      {FieldType::Number, ValueBytes::Of(123450.0), "1234,50"},
      {FieldType::Currency, ValueBytes::Of(-1250.0), "-12,50"},
      {FieldType::Date, ValueBytes::Of(QMDateToDayNumber(2001, 3, 4)), "Date (2001, 03, 04)"},
      {FieldType::Time, ValueBytes::Of<int32_t>(3661), "Time (1, 01, 01)"},
      {FieldType::DateTime, ValueBytes::Of(DateTime{QMDateToDayNumber(2001, 3, 4), 80000}),
       "DateTime (2001, 03, 04, 22, 13, 20)"},
  };
  for (const auto& test : cases) {
    CAPTURE(std::string(test.written));
    CPickList list({.type = test.type}, false);
    list.Add({{test.value, "why"}});
    // The German region lasts only for the writing, and is ended before other regions read the
    // file.
    auto german = std::make_optional<UserIn>("de_DE");
    const std::string file = list.Write();
    german.reset();
    CHECK(file.ends_with(std::string("\r\n") + test.written + "\twhy\r\n"));
    for (const char* name : {"en_US", "de_DE", "fr_CH"}) {
      CAPTURE(std::string(name));
      const UserIn region(name);
      CPickList other({.type = test.type}, false);
      other.Read(file);
      CHECK(other.Write() == list.Write());
    }
  }
}

TEST_CASE("A text that is too wide for its column ends with dots") {
  // Ten digits just fit. With an eleventh, only six remain, because the dots need room too. The
  // cut falls between characters, not inside the two bytes of an ä.
  CHECK(FitToColumn("0123456789", 40) == "0123456789");
  CHECK(FitToColumn("0123456789a", 40) == "012345...");
  CHECK(FitToColumn("ääääääääääää", 40) == "ääääää...");
}
