/*
 * Opens reports in the older format and compares the objects that come out with what the design
 * asked for. OlderOrders writes a small table, has a maker write a report over it and opens that
 * report; objectsOf turns its definition into one string that a case can state in full. Where a
 * test needs other bytes in the file, it reads the file back, exchanges a record with withRecord,
 * writes it and opens it again. The last test does this with damaged records and compares error
 * codes.
 */
#include "charts/chart/chart_object.h"
#include "charts/data/standard_value_grid.h"
#include "platform/ole/byte_reader.h"
#include "platform/window/script.h"
#include "report/document/report_template.h"
#include "report/objects/drawing_object.h"
#include "report/objects/ole_object.h"
#include "report/text/text_object.h"
#include "support/folder.h"
#include "support/hex.h"
#include "support/makers/makers.h"
#include "support/orders_report.h"
#include "support/test_pch.h"
#include "support/test_report.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

// The folder is declared before the report, so it is there when the constructor writes into it,
// and it goes away only after the report that was opened from it.
struct OlderOrders {
  explicit OlderOrders(const std::string& lines) {
    writeXBaseTable(folder / "orders.dbf",
                    {"ID N(4,0); KIND C(8); AMOUNT N(7,2)", {"1|box|0.25", "2|bag|5.50", "3|box|20"}});
    // The table line comes first, so that the lines of a test can name columns of orders.
    makeFile("older_report", "table orders orders.dbf\n" + lines, folder / "orders.rpt");
    // The report is optional so that a test can change the file and call emplace again, which
    // destroys the open report before it opens the next.
    report.emplace(folder / "orders.rpt");
  }
  const TestFolder folder;
  std::optional<OpenReport> report;
  RDReportDefinition& definition() const { return *report->document().GetReportDefinition(); }
};

// The quotes tell a text from a field: 'orders.ID' would be a text, orders.ID is the column. What
// is neither, such as a line or a picture, is shown by its kind.
std::string shownBy(const RDReportObject& object) {
  if (object.IsTextObject()) return "'" + static_cast<const RDTextObject&>(object).GetText() + "'";
  if (const RDFieldDefinition* field = object.GetFieldDefinition()) return field->GetFormulaName();
  return object.GetKindName();
}

// Each section that has objects, with its height; each object with its left edge, top, right edge and bottom,
// or where it begins and ends.
std::string objectsOf(const RDReportDefinition& report) {
  std::string text;
  for (const RDSection* section : report.GetSections()) {
    // Sections without objects leave no trace, so an expected "" means that no section has an
    // object.
    if (section->GetObjects().IsEmpty()) continue;
    text +=
        (text.empty() ? "" : "; ") + section->GetAbbreviation() + " " + std::to_string(section->GetHeight());
    for (const auto& object : section->GetObjects()) {
      Rect place = object->GetContentRect();
      if (object->IsDrawingObject()) {
        const auto& drawing = static_cast<const RDDrawingObject&>(*object);
        // A line or box is shown by its two points as they are. The end may be higher than the
        // beginning, as in "Box 0 210 110 20", so no width or height is computed here.
        std::tie(place.right, place.bottom) = std::tie(drawing.endPoint.x, drawing.endPoint.y);
      }
      text += ", " + shownBy(*object);
      for (int32_t edge : {place.left, place.top, place.right, place.bottom})
        text += " " + std::to_string(edge);
    }
  }
  return text;
}

// A record is its tag, the length of its data and the data, with 16 bits each for tag and length.
// Data of more than 65535 bytes would get a wrong length, so longer contents must be split over
// several records.
std::string recordOf(uint16_t tag, std::string_view data) {
  std::string record;
  appendNumber(record, tag);
  appendNumber(record, uint16_t(data.size()));
  return record.append(data);
}

// The file with other data in its first record of that tag, and perhaps more records behind it.
std::string withRecord(std::string file, uint16_t tag, std::string_view data, const std::string& more = {}) {
  // Goes from record to record by their lengths, beginning at the first byte of the file. It stops
  // when fewer than the 4 bytes of a tag and a length are left.
  for (size_t at = 0; at + 4 <= file.size();) {
    const auto word = [&](size_t i) {
      // The bytes are made unsigned first; where char is signed, a length byte such as F0 would
      // otherwise spread its sign over the upper byte.
      return uint16_t(uint8_t(file[i]) | uint8_t(file[i + 1]) << 8);
    };
    const size_t length = word(at + 2);
    if (word(at) == tag) {
      // The whole old record goes, its 4 bytes in front included, so the new data may be longer or
      // shorter. The file was passed by value, so the caller's string stays as it was.
      return file.replace(at, 4 + length, recordOf(tag, data) + more);
    }
    at += 4 + length;
  }
  // A tag that is not in the file must not pass unnoticed, or the test would go on with an
  // unchanged report.
  throw std::runtime_error("no such record");
}

}  // namespace

TEST_CASE("The objects of an older report") {
  // A line of text is 230 high and its object 223. A frame takes 40 on each side: the text from
  // 2000 to 3500 shrinks to 2040 and 3460, the section grows to 230 + 2 * 40 = 310, and the
  // unframed neighbour moves down by 40 too. In the compound report the pictures come before the
  // field and their height of 400 decides that of the section.
  const struct {
    const char *lines, *objects;
  } cases[] = {
      {"section page header\ntext Orders | by kind\n", "PH 230, 'Orders\tby kind' 0 0 1605 223"},
      {"section page header\ntext Orders\n", ""},  // A text alone in its line was not shown.
      {"section page header\ntext   |  \n", ""},
      {"section details\nrow 100 1500 orders.ID | 2000 1500 'a text' framed\n",
       "D 310, orders.ID 100 40 1600 263, 'a text' 2040 40 3460 263"},
      // A text that has room for all its letters does not grow, and what is below it stays in its section.
      {"section details\nrow 0 1500 orders.KIND grows\nrow 0 100 orders.ID\n",
       "D 460, orders.KIND 0 0 1500 223, orders.ID 0 230 100 453"},
      {"section details\nrow 0 1500 maximum(orders.KIND) grows\nrow 0 100 orders.ID\n",
       "D 460, Max of orders.KIND 0 0 1500 223, orders.ID 0 230 100 453"},
      {"section details\nrow 0 500 orders.KIND grows\nrow 0 100 orders.ID\n",
       "Da 230, orders.KIND 0 0 500 223; Db 230, orders.ID 0 0 100 223"},
      {"section details\nrow 0 100 orders.ID\nrow 0 100 orders.ID\n"
       "line 0 50 0 to 1 50 bottom\nline 1 0 10 to 1 900 10\nbox 0 5 5 to 1 900 bottom\n",
       "D 460, orders.ID 0 0 100 223, orders.ID 0 230 100 453, Line 40 0 40 460, Line 0 230 900 230, "
       "Box 0 0 910 460"},
      // The page footer stood above the report footer.
      {"section page footer\nrow 0 100 orders.ID\nbox 0 0 0 to grand total 0 100 bottom\n"
       "section grand total\nrow 0 100 orders.ID\n",
       "RFa 230, orders.ID 0 0 100 223, Box 0 210 110 20; PF 230, orders.ID 0 0 100 223"},
      {"compound\nsection details\nrow 0 1500 orders.ID\npicture 0 0 600 400 FF0000\nole 700 0 1300 400 "
       "00FF00\n",
       "D 400, Picture 0 0 600 400, Picture 700 0 1300 400, orders.ID 0 0 1500 223"},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.lines));
    // The string that objectsOf returns is independent of the report, so the temporary folder and
    // report need to last only for this expression.
    CHECK(objectsOf(OlderOrders(c.lines).definition()) == std::string(c.objects));
  }
}

TEST_CASE("A chart of an older report shows the groups below it") {
  OlderOrders orders("group orders.KIND\nsection report header\nchart 0 0 5000 3000 sum(orders.AMOUNT)\n");
  const std::string path = orders.folder / "orders.rpt";
  // Each run of the test enters one SUBCASE; this empty one stands for the file as the maker wrote
  // it.
  SUBCASE("with their sums") {}
  SUBCASE("with the sum of the whole report") {
    constexpr uint16_t kSummary = 0x1010;
    // Ten zero bytes replace the summary of the file. The checks below are the same for both runs,
    // so the chart must still sum for each group.
    writeFile(path, withRecord(readFile(path), kSummary, std::string(10, '\0')));
    orders.report.emplace(path);
  }
  // The cast to a reference throws if the first object is no chart, which fails the test.
  const auto& chart =
      dynamic_cast<const RDChartObject&>(*orders.definition().GetSection(AreaKind::Report)->GetObjects()[0]);
  const auto& data = dynamic_cast<const RDStandardValueGridDefinition&>(*chart.GetValueGridDefinition());
  // The count is required, not only checked, because the next line takes the first element.
  REQUIRE(data.GetConditionCount() == 1);
  CHECK(data.GetConditionField(0)->GetFormulaName() == "orders.KIND");
  REQUIRE(data.GetSummaryCount() == 1);
  CHECK(data.GetSummaryField(0)->GetGroupNumber() == 1);
}

TEST_CASE("The texts, the type and the limits of an older chart") {
  OlderOrders orders("group orders.KIND\nsection report header\nchart 0 0 5000 3000 sum(orders.AMOUNT)\n");
  const std::string path = orders.folder / "orders.rpt";
  constexpr uint16_t kChart = 0x103A, kTexts = 0x103B;
  // The lowest byte comes first: 2A 00 is 42, and the last eight bytes are the double
  // 0x4059000000000000, which is 100.
  const std::string description = bytesOfHex("00 00 00 00 00 00 FF FF 2A 00 01 00 00 00 00 00 00 00 00 00") +
                                  bytesOfHex("00 00 00 00 00 00 59 40");  // 42, and up to 100
  // The length is given because the texts are parted by zeros: 8 letters and 7 zeros make 15,
  // while a plain literal would end after "a". The last text ends with the record and has no zero.
  writeFile(path, withRecord(withRecord(readFile(path), kChart, description), kTexts,
                             std::string("a\0b\0c\0d\0e\0f\0g\0h", 15)));
  orders.report.emplace(path);
  const auto& chart =
      dynamic_cast<const RDChartObject&>(*orders.definition().GetSection(AreaKind::Report)->GetObjects()[0]);
  const ChartStyleSettings& settings = chart.GetChartStyle()->settings;
  CHECK(settings.types == ChartTypes{ChartType::Pie, ChartSubtype::Pies});
  std::string titles;
  for (const ChartTitle& title : settings.titles) titles += title.text;
  // The fourth and the fifth text, "d" and "e", are not among the titles.
  CHECK(titles == "abcfgh");
  const ChartValueAxis& axis = settings.axis(StyleAxis::Data);
  CHECK(axis.minimum == 0);
  CHECK(axis.maximum == 100);
  // Limits that come from the file must not be replaced by computed ones.
  CHECK_FALSE(axis.autoRange);
}

TEST_CASE("A large picture of an older report comes in pieces") {
  OlderOrders orders("section details\nrow 0 1500 orders.ID\npicture 0 0 600 400 FF0000\n");
  const std::string path = orders.folder / "orders.rpt";
  constexpr size_t kPiece = 32767;
  constexpr int32_t kWidth = 100, kHeight = 133;
  std::string bitmap;
  // The header of a device-independent bitmap, 40 bytes as ten numbers. Planes and bits per pixel
  // are 16 bits each and share one number, 1 and 24. A row has 3 * 100 = 300 bytes, a multiple of
  // 4, so it needs no padding.
  for (int32_t number : {40, kWidth, kHeight, 1 | 24 << 16, 0, 0, 0, 0, 0, 0}) appendNumber(bitmap, number);
  // 39900 bytes of pixels and the header make 39940, so the first piece is full and the second has
  // 7173 bytes. The pattern repeats every 256 bytes, which does not divide 32767, so exchanged
  // pieces would show.
  for (int32_t i = 0; i < 3 * kWidth * kHeight; ++i) bitmap += char(i * 7);
  std::string description(4, '\0');
  appendNumber(description, uint32_t(bitmap.size()));
  // The number of pieces, which must agree with the 0x101E records written below.
  appendNumber(description, uint16_t(2));
  // The second piece goes directly behind the first, where the reader looks for it.
  writeFile(path, withRecord(withRecord(readFile(path), 0x101C, description), 0x101E,
                             bitmap.substr(0, kPiece), recordOf(0x101E, bitmap.substr(kPiece))));
  orders.report.emplace(path);
  // The picture is the first object although the row stands before it in the design.
  const auto& picture =
      dynamic_cast<const RDOleObject&>(*orders.definition().GetSection(AreaKind::Detail)->GetObjects()[0]);
  CHECK(picture.GetItem()->GetPresentationData(CF_DIB) == bitmap);
}

TEST_CASE("A chart beside an older cross-tab shows the cross-tab") {
  for (const char* crossTab : {"crosstab", "plainCrosstab"}) {
    const OlderOrders orders("group orders.KIND\n" + std::string(crossTab) +
                             " sum(orders.AMOUNT) of orders.KIND by orders.ID\n" +
                             "section report header\nchart 0 0 5000 3000 sum(orders.AMOUNT)\n");
    const auto& chart = dynamic_cast<const RDChartObject&>(
        *orders.definition().GetSection(AreaKind::Report)->GetObjects()[0]);
    REQUIRE(orders.definition().GetCrossTabs().size() == 1);
    // Compares addresses: the chart must refer to the cross-tab of the report itself, not to a
    // grid with equal contents, and not to the group on orders.KIND.
    CHECK(chart.GetShownGrid() == orders.definition().GetCrossTabs()[0]);
  }
}

TEST_CASE("Damaged objects of an older report are refused") {
  // The design has an object for each tag that is damaged below; without one, withRecord would
  // throw.
  const std::string lines =
      "section page header\ntext Orders | by kind\nsection details\nrow 0 1500 orders.ID\n"
      "line 0 0 0 to 0 100 0\nbox 0 0 0 to 0 100 bottom\npicture 0 0 600 400 FF0000\n"
      "group orders.KIND\nsection report header\nchart 0 0 5000 3000 sum(orders.AMOUNT)\n";
  OlderOrders orders(lines);
  const std::string path = orders.folder / "orders.rpt", whole = readFile(path);
  const struct {
    uint16_t tag;
    std::string data;
    ErrorCode code;
  } cases[] = {
      {0x1004, bytesOfHex("07 00"), error::invalidTlvRecord},  // "Orders" has fewer characters
      {0x1004, bytesOfHex("06"), error::invalidTlvRecord},
      {0x1006, std::string(79, '\0'), error::invalidTlvRecord},
      {0x100A, std::string(42, '\0'), error::invalidTlvRecord},
      {0x101B, std::string(29, '\0'), error::invalidTlvRecord},
      {0x101C, bytesOfHex("00 00 00 00 FF FF FF FF FF FF"), error::invalidTlvRecord},  // 4 GB
      {0x101C, bytesOfHex("00 00 00 00 40 9C 00 00 01 00"),
       error::invalidTlvRecord},  // 40000 bytes in a chunk
      {0x101E, "", error::invalidTlvRecord},
      {0x1028, std::string(27, '\0'), error::invalidTlvRecord},
      {0x1028,
       bytesOfHex("00 00 00 00 01 00 14 00 00 00 00 00 63 00 00 00 00 00 00 00 63 00 00 00 00 00 00 00"),
       error::notSupported},
      {0x1029, std::string(59, '\0'), error::invalidTlvRecord},
      {0x103A, std::string(9, '\0'), error::invalidTlvRecord},
      {0x103A, bytesOfHex("00 00 00 00 00 00 FF FF 07 00") + std::string(18, '\0'), error::notSupported},
  };
  for (const auto& c : cases) {
    CAPTURE(&c - cases);
    // Each case starts from the undamaged bytes, so no damage adds to that of the case before.
    writeFile(path, withRecord(whole, c.tag, c.data));
    // Refusing a file may bring up a message, so its answer is ready before the file is opened;
    // the last check finds out whether the script was content.
    DialogScript::answer("", IDOK);
    const Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
    CHECK(document->OpenDocumentFile(path, QMDoc::OpenToRead) == c.code);
    CHECK(DialogScript::failures() == "");
  }
}
