/*
 * Writes small workbooks through Workbook and reads them back with unzip and xmllint, so that the
 * XML in the file is checked and not the state of the object. Rows are begun one after another and
 * then filled by column, and the file is read only after finish(). Some tests also change the
 * locale or the limit on file sizes, which belong to the whole process and are set back
 * afterwards.
 */
#include "plugins/export/k7mxls/workbook.h"

#include <sys/resource.h>

#include <clocale>
#include <csignal>
#include <functional>
#include <random>

#include "platform/draw/bitmap.h"
#include "plugins/export/common/failure.h"
#include "support/folder.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("What no longer fits on a sheet goes on in the next") {
  constexpr uint32_t kRowsOfSheet = 1'048'576;
  const TestFolder folder;
  Workbook book(folder / "long.xlsx", folder.path);
  // Runs once more than a sheet has rows. Only the last row of the first sheet and the first row
  // of the next get a number, which is the count from 0: 1048575 in A1048576, and 1048576 in A1.
  for (uint32_t i = 0; i <= kRowsOfSheet; ++i) {
    book.beginRow();
    if (i + 1 >= kRowsOfSheet) book.number(0, i, nullptr);
  }
  CHECK(book.sheet() == 1);
  CHECK(book.row() == 0);
  book.finish();
  for (const auto& [sheet, cell] :
       {std::pair{"1", "<c r=\"A1048576\"><v>1048575</v>"}, {"2", "<c r=\"A1\"><v>1048576</v>"}})
    CHECK(outputOf({"unzip", "-p", folder / "long.xlsx", std::string("xl/worksheets/sheet") + sheet + ".xml"})
              .find(cell) != std::string::npos);
}

TEST_CASE("Any text leaves the file readable, and reads as it is") {
  // XML cannot hold most control characters, so they become spaces. Broken UTF-8 and U+FFFE become
  // U+FFFD. A sheet reads "_x0012_" as an escaped character, so its first underscore is escaped
  // itself, while "_x12_" lacks the four digits and stays.
  constexpr std::pair<const char*, const char*> kTexts[] = {{"a\001b\013c", "a b c"},
                                                            {"\377a\357\277\276", "\uFFFDa\uFFFD"},
                                                            {"tile_x0012_y", "tile_x005F_x0012_y"},
                                                            {"_x12_ _xyz1_", "_x12_ _xyz1_"}};
  const TestFolder folder;
  Workbook book(folder / "texts.xlsx", folder.path);
  std::string expected;
  for (const auto& [text, cell] : kTexts) {
    book.beginRow();
    book.text(0, text, nullptr);
    expected += cell + std::string("\n");
  }
  book.finish();
  writeFile(folder / "sheet.xml",
            outputOf({"unzip", "-p", folder / "texts.xlsx", "xl/worksheets/sheet1.xml"}));
  CHECK(outputOf({"xmllint", "--xpath", "//*[local-name()='t']/text()", folder / "sheet.xml"}) == expected);
}

// Makes a locale with decimal commas, and takes it, as a program does for its user.
struct ProgramWithCommas {
  ProgramWithCommas() {
    writeFile(folder / "source",
              "LC_NUMERIC\ndecimal_point \",\"\nthousands_sep \".\"\ngrouping 3;3\nEND LC_NUMERIC\n");
    // The status of localedef is dropped, as hasCommas tells afterwards whether the locale can be
    // used.
    outputOf({"sh", "-c", "localedef -c -i \"$0/source\" \"$0/commas\" 2>&1 || true", folder.path});
    // Has to be set before setlocale(), which looks for the locale in this folder.
    setenv("LOCPATH", folder.path.c_str(), 1);
    hasCommas = setlocale(LC_NUMERIC, "commas") && *localeconv()->decimal_point == ',';
  }
  ~ProgramWithCommas() {
    setlocale(LC_NUMERIC, "C");
    unsetenv("LOCPATH");
  }
  const TestFolder folder;
  bool hasCommas = false;
};

TEST_CASE("A sheet's numbers have points, whatever the program's locale has") {
  const ProgramWithCommas program;
  REQUIRE(program.hasCommas);
  Workbook book(program.folder / "numbers.xlsx", program.folder.path);
  lxw_format* format = book.formatOf({.height = 190});
  for (const double number : {12.5, 0.25}) {
    book.beginRow();
    // Heights are in twentieths of a point, so 310 gives 15.5, a fraction that would show a comma
    // if the locale were followed.
    book.setHeight(310);
    book.widen(0, 11.5);
    book.number(0, number, format);
    // The result is handed over with the formula and not calculated: 12.5 gives 25 and 0.25 gives
    // 0.5, although both rows refer to A1.
    book.formula(1, "=A1*2", number * 2, format);
  }
  book.finish();
  const std::string sheet =
      outputOf({"unzip", "-p", program.folder / "numbers.xlsx", "xl/worksheets/sheet1.xml"});
  for (const char* number : {">12.5<", ">25<", ">0.25<", ">0.5<", "ht=\"15.5\"", "width=\"12.2"})
    CHECK_MESSAGE(sheet.find(number) != sheet.npos, number);
  // Nothing that is written here needs a comma, so a single one would come from a number.
  CHECK(sheet.find(',') == sheet.npos);
}

// The picture points into a string that ends with this function, so the book has to take what it
// needs before picture() returns.
static void addPicture(Workbook& book, int32_t width, int32_t height, const Bitmap& bitmap = Bitmap(20, 20)) {
  const std::string bytes = writePng(bitmap);
  book.picture(0, {.kind = ExportPictureKind::Encoded,
                   .bytes = bytes.data(),
                   .length = uint32_t(bytes.size()),
                   .width = width,
                   .height = height});
}

// The answer of a book whose files can have so many bytes.
static int answerOnFullDisk(rlim_t bytes, const std::function<void(Workbook&)>& write) {
  const TestFolder folder;
  rlimit usual;
  getrlimit(RLIMIT_FSIZE, &usual);
  const rlimit small{bytes, usual.rlim_max};
  signal(SIGXFSZ, SIG_IGN);
  int code = kExportDone;
  setrlimit(RLIMIT_FSIZE, &small);
  try {
    // The book belongs to the block, so it is also destroyed under the limit, before the usual one
    // is set again.
    Workbook book(folder / "full.xlsx", folder.path);
    write(book);
    book.finish();
  } catch (const ExportFailure& failure) {
    code = failure.code;
  }
  setrlimit(RLIMIT_FSIZE, &usual);
  return code;
}

TEST_CASE("A full disk fails a sheet, although the finished file would fit") {
  for (const int rows : {30'000, 50'000}) {  // They fit once, or not at all.
    CAPTURE(rows);
    CHECK(answerOnFullDisk(2'000'000, [&](Workbook& book) {
            for (int i = 0; i < rows; ++i) {
              book.beginRow();
              book.number(0, 1, nullptr);
            }
          }) == kExportDiskFull);
  }
  // With four bytes to a file, not even the start of the picture can be written.
  CHECK(answerOnFullDisk(4, [&](Workbook& book) {
          book.beginRow();
          addPicture(book, 300, 300);
        }) == kExportDiskFull);
  Bitmap large(100, 100);  // Its file is written in several pieces.
  // Random colours can hardly be compressed, so the file far exceeds 3000 bytes. The generator
  // starts from its default seed, which makes the picture the same in each run.
  std::minstd_rand colours;
  for (int y = 0; y < large.height(); ++y)
    std::generate_n(large.row(y), large.width(), [&] { return 0xFF000000 | uint32_t(colours()); });
  CHECK(answerOnFullDisk(3000, [&](Workbook& book) {
          book.beginRow();
          addPicture(book, 300, 300, large);
        }) == kExportDiskFull);
}

TEST_CASE("What a sheet has no room for fails it with the limit, and is not cut") {
  const TestFolder folder;
  Workbook book(folder / "sheet.xlsx", folder.path);
  book.beginRow();
  const std::string longest(32'767, 'x');
  // A line break counts as one character, although it comes as two: 32767 + 1 is too long, while
  // 32766 + 1 just fits. Columns count from 0, so 16383 is the last one.
  const struct {
    uint16_t column;
    std::string text;
    const char* failure;
  } kCases[] = {
      {0, longest + "\r\n", "32767 characters"},
      {0, longest.substr(1) + "\r\n", ""},
      {16'383, "last", ""},
      {16'384, "beyond", "16384 columns"},
  };
  for (const auto& c : kCases) {
    CAPTURE(c.failure);
    std::string failure;
    try {
      book.text(c.column, c.text, nullptr);
    } catch (const ExportFailure& e) {
      failure = e.what();
    }
    // An empty text is found in any other, so this says nothing where no failure is expected. The
    // next check covers that case.
    CHECK(failure.find(c.failure) != std::string::npos);
    CHECK(failure.empty() == !*c.failure);
  }
}

TEST_CASE("A picture that is higher than a row can be covers no other row's values") {
  const TestFolder folder;
  Workbook book(folder / "high.xlsx", folder.path);
  book.beginRow();
  // 12000 twentieths are 600 points, more than the 409 that a row can have, so the picture runs on
  // over further rows and the next row has to begin below it.
  addPicture(book, 300, 12'000);
  book.beginRow();
  book.number(0, 1, nullptr);
  book.finish();
  // The picture ends in row 14.
  CHECK(outputOf({"unzip", "-p", folder / "high.xlsx", "xl/worksheets/sheet1.xml"})
            .find("<c r=\"A15\"><v>1</v>") != std::string::npos);
}

TEST_CASE("A picture keeps its height where a text beside it makes the row higher") {
  const TestFolder folder;
  Workbook book(folder / "letter.xlsx", folder.path);
  book.beginRow();
  // The picture is 35 points high, while four lines of 10 points need more, so the text decides
  // the height of the row.
  addPicture(book, 700, 700);
  book.text(1, "Ann Smith\n1 High Street\nLondon\nEngland", book.formatOf({.height = 200, .wraps = true}));
  book.finish();
  const std::string drawing = outputOf({"unzip", "-p", folder / "letter.xlsx", "xl/drawings/drawing1.xml"});
  // It ends in the row in which it begins. Readers would stretch it to the start of the next one.
  CHECK(drawing.find("<xdr:row>0</xdr:row>", drawing.find("<xdr:to>")) != drawing.npos);
}

TEST_CASE(
    "A row has room for all lines of a text, also where a word is wider than the column and is broken") {
  for (const char* text : {"nnnnnn nnnnnn nnnnnn nnnnnn", "nnnnnnnnnnnnnnnnnnnnnnnnnnn"}) {
    CAPTURE(std::string(text));
    const TestFolder folder;
    Workbook book(folder / "text.xlsx", folder.path);
    // Each word of the first text fills a line of this width, so both texts need at least four
    // lines, the second because its only word is broken.
    book.widen(0, /*characters=*/7);
    book.beginRow();
    book.text(0, text, book.formatOf({.face = "Times New Roman", .height = 200, .wraps = true}));
    book.finish();
    const std::string xml = outputOf({"unzip", "-p", folder / "text.xlsx", "xl/worksheets/sheet1.xml"});
    // The space in front matters, since "customHeight=" also ends in these letters. The 5 below
    // skips the whole match, and stod() stops at the closing quotation mark.
    const size_t height = xml.find(" ht=\"");
    REQUIRE(height != xml.npos);
    CHECK(std::stod(xml.substr(height + 5)) > 4 * 10);  // points
  }
}
