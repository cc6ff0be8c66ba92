/*
 * Checks the records that formatted pieces write when they are saved. TestWriter answers lookups
 * with fixed indexes, so that the expected bytes can be spelled out. recordsOf lets a piece write
 * into memory and reads the result back as tags and values; saved does this for a whole piece, and
 * expect compares the first record. The tests vary options, visibility, page cuts and the kind of
 * object, and look at the tags and bytes that follow.
 */
#include "output/formatting/objects/page_content_writer.h"
#include "platform/draw/bitmap.h"
#include "report/objects/blob_object.h"
#include "report/objects/ole_object.h"
#include "sheet.h"
#include "support/hex.h"

using namespace vr;

namespace {

// Each table has an index of its own for everything; a value is one byte EE.
struct TestWriter : PageContentWriter {
  TestWriter(QMFileBase* file, int options) : PageContentWriter(file), options(options) {}
  // An option is on if its bit is in options, so a test gets just what it passes and 0 turns them
  // off.
  bool HasValueFormatOption(VRValueFormatType option) const override { return options & option; }
  void AddFont(const RDFontColourInstance*) override {}
  void AddFieldFormat(const RDReportObject&, const RDFieldFormatInstance*) override {}
  void AddObjectFormat(const RDReportObjectFormatInstance*) override {}
  void AddBorder(const RDAdornmentTypeInstance*) override {}
  void AddReportObject(RDReportObject&) override {}
  int16_t AddGridLines(const GridLineFormat&) override { return 8; }
  void AddPicture(PFFormattedObject&) override {}
  void AddSubreportObject(SubreportOnPage&) override {}
  int16_t GetPictureIndex(const PFFormattedObject&) override { return 6; }
  int16_t GetSubreportObjectIndex(const SubreportOnPage&) override { return 7; }
  // The indexes 1, 2 and 3 appear in the records as the bytes 010203, and those of field format
  // and font after them as 0405. A picture record has 06 instead, from GetPictureIndex.
  int16_t GetObjectFormatIndex(const RDReportObjectFormatInstance*) override { return 1; }
  int16_t GetBorderIndex(const RDAdornmentTypeInstance*) override { return 2; }
  int16_t GetReportObjectIndex(const RDReportObject&) override { return 3; }
  int16_t GetFieldFormatIndex(const RDReportObject&, const RDFieldFormatInstance*) override { return 4; }
  int16_t LookupObjectIndex(const RDFontColourInstance&) override { return 5; }
  ErrorCode WriteValue(FieldType, const void*) override { return WriteByte(0xEE); }
  int options;
};

struct Record {
  uint16_t tag;
  std::string value;
};

template <class Write>
std::vector<Record> recordsOf(int options, Write write) {
  QMMemFile file;
  TestWriter stream(&file, options);
  must(write(stream));
  // The stream must be flushed before the bytes are taken from its file.
  must(stream.Flush());
  QMMemFile written{std::string(file.GetBytes())};
  QMTSLVStream reading(&written, kPageRecordVersion);
  std::vector<Record> records;
  uint16_t tag, version;
  // The loop ends at the first header that cannot be read, which is how the end of the data shows.
  // EndReadRecord closes a record before the next header is read.
  for (uint32_t length; !reading.ReadRecordHeader(tag, version, length); must(reading.EndReadRecord())) {
    records.push_back({tag, std::string(length, 0)});
    must(reading.ReadBytes(records.back().value.data(), length));
  }
  return records;
}

std::vector<Record> saved(PFFormattedObject& piece, int options = 0, Point offset = {}) {
  return recordsOf(options, [&](TestWriter& stream) { return piece.Save(stream, offset); });
}

void expect(const std::vector<Record>& records, uint16_t tag, const std::string& value) {
  // Stops the test here if nothing was written, since records[0] would not exist. Further records
  // are not compared.
  REQUIRE_FALSE(records.empty());
  CHECK(records[0].tag == tag);
  CHECK(hexOf(records[0].value) == hexOf(value));
}

// Strings in a record end with a zero byte, so an empty one is that byte alone.
std::string text(std::string characters) {
  return characters + '\0';
}

}  // namespace

TEST_CASE_FIXTURE(Sheet, "the record of a number") {
  RDFieldObject& object = addField("Orders.Amount");
  editFormat(object, [](auto& format) { format.hyperlink = "link"; });
  const std::string decorations = text("") + text("-") + std::string(8, 0);
  const std::string rest = decorations + text("120.50") + text("") + text("link");
  expect(saved(*format(object)), 48, bytesOfHex("08 010203 0405 0001 07") + rest);
  // Asking for values sets one more bit, turning 07 into 0F, and puts the value, the byte EE of
  // WriteValue, at the end.
  expect(saved(*format(object), vrIncludeFieldValues), 48,
         bytesOfHex("08 010203 0405 0001 0F") + rest + "\xEE");
}

TEST_CASE_FIXTURE(Sheet, "the records of pictures") {
  RDFieldDefinition& field = report.field("Orders.Photo");
  RDReportObject& photo = place(std::make_unique<RDBlobFieldObject>(&report.details(), &field), 9, 1);
  // Saved before the field is given its bytes: the record has another tag, 62, and no picture
  // index. Once the bytes are there, it is 64 with the index 06.
  expect(saved(*format(photo)), 62, bytesOfHex("08 010203 0000"));
  const std::string png = writePng(Bitmap(4, 4));
  reader->values[&field] = ValueBytes(png.data(), png.size());
  expect(saved(*format(photo)), 64, bytesOfHex("08 010203 06 0000"));
  RDReportObject& ole = place(std::make_unique<RDOleObject>(), 9, 1);
  expect(saved(*format(ole)), 69, bytesOfHex("08 010203 06 0000"));
}

TEST_CASE_FIXTURE(Sheet, "hidden objects are written only if they are fields, and asked for") {
  for (Kind kind : {Kind::String, Kind::Text}) {
    RDReportObject& object = add(kind, "a", 1, false);
    editFormat(object, [](auto& format) { format.shown = false; });
    CHECK(saved(*format(object)).empty());
    // A text stays out even when hidden fields are asked for. A field is then written with 00 as
    // its first byte, not 08, and without its "a".
    if (kind == Kind::Text)
      CHECK(saved(*format(object), vrIncludeHiddenFields).empty());
    else
      expect(saved(*format(object), vrIncludeHiddenFields), 48, bytesOfHex("00 010203 0405 0000 00 00 00"));
  }
}

TEST_CASE_FIXTURE(Sheet, "each piece of a memo writes its own lines") {
  const std::vector<Piece> pieces = paginate(add(Kind::Memo, "a\rb\rc\rd\re\rf", 1, true), 2 * line);
  REQUIRE(pieces.size() == 3);
  // Bit 01 is set in the pieces that have one before them and bit 02 in those that have one after,
  // so the middle piece has both: 0E, 0F, 0D.
  CHECK(saved(*pieces[0])[0].value[0] == 0x0E);
  CHECK(saved(*pieces[1])[0].value[0] == 0x0F);
  CHECK(saved(*pieces[2])[0].value[0] == 0x0D);
  // 0002 counts the lines of this piece, and just those two follow, c and d.
  CHECK(saved(*pieces[1])[0].value.ends_with(bytesOfHex("0405 0002 00") + text("c") + text("d") + text("") +
                                             text("")));

  // With this option the first record ends without the text of the lines; more records follow it,
  // up to one with the tag 50.
  const std::vector<Record> complex = saved(*pieces[1], vrAllowComplexFieldFormatting);
  CHECK(complex.front().tag == 49);
  CHECK(complex.front().value.ends_with(bytesOfHex("03 04 00 00 0000 00")));
  CHECK(complex[1].tag == 30);
  CHECK(complex.back().tag == 50);
}

TEST_CASE_FIXTURE(Sheet, "a text is written with the ellipsis that only this page gives it") {
  RDReportObject& object = add(Kind::Text, words(5), 1, true);
  const auto check = [&](PFFormattedObject& piece) {
    CHECK(drawn(piece) == "w001 w00…");
    std::string written;
    for (const Record& record : saved(piece)) written += record.value;
    CHECK(written.find("w00…") != written.npos);
  };
  const Piece inFooter = format(object);
  CHECK(saved(*inFooter).front().tag == 51);  // Until it is cut, it has the lines of the design.
  // Forced, and without a state to carry the rest to another page, so the two lines that stay must
  // end in an ellipsis.
  SplitRequest footer{2 * line, nullptr, nullptr, true};
  bool kept = false;
  must(inFooter->Split(kept, footer));
  check(*inFooter);

  // Here the limit is set during formatting, within a format event, and not in the design. The
  // event ends before the object is formatted, and LeaveFormatting comes after the check.
  report.details().EnterFormatting();
  {
    const RDSection::FormatEventScope event(report.details());
    limitLines(object, 2);
  }
  check(*format(object));
  report.details().LeaveFormatting();
}

TEST_CASE_FIXTURE(Sheet, "what lies above the section is cut off") {
  const struct {
    int32_t height;
    // Left, top, right and bottom. The top is 20 - 120 = -100 and is written as 0. With a height
    // of 300 the bottom is 200, or 00C8; with 50 it would be -50, so it becomes 0 too and no
    // height is left.
    const char* bounds;
  } cases[] = {{300, "04B0 0000 05A5 00C8"}, {50, "04B0 0000 05A5 0000"}};
  for (auto& c : cases) {
    RDTextObject& object = addText("a");
    object.SetHeight(c.height);
    const Piece piece = format(object);
    piece->SetPosition({1200, 20});
    expect(saved(*piece, 0, {0, -120}), 51,
           bytesOfHex(std::string("0C 010203") + c.bounds + "01 01 00 00 0000 00") + text(object.GetName()));
  }
}

TEST_CASE_FIXTURE(Sheet, "the tags of objects in cells") {
  RDTextObject& grid = addText("grid");
  const auto inCell = RDTextObjectInCrossTab::CreateInCrossTabCell(grid, "total");
  inCell->SetWidth(1000);
  const struct {
    RDReportObject& object;
    int options;
    // Where a single record is written, first and last are the same; the pair 59 and 60 encloses
    // the others.
    uint16_t first, last;
  } cases[] = {
      {addField("Customers.Name"), 0, 58, 58},
      {addField("Customers.Name"), vrAllowComplexFieldFormatting, 59, 60},
      {*inCell, 0, 61, 61},
      {grid, 0, 59, 60},
  };
  for (auto& c : cases) {
    const Piece piece = format(c.object);
    const std::vector<Record> records = recordsOf(c.options, [&](TestWriter& stream) {
      return static_cast<PFFormattedLinesObject&>(*piece).SaveInCell(stream, {0x71, 0x72}, {});
    });
    CHECK(records.front().tag == c.first);
    // The pair passed to SaveInCell must turn up in the first record, followed by two zero bytes.
    CHECK(records.front().value.find(bytesOfHex("71 72 00 00")) != std::string::npos);
    CHECK(records.back().tag == c.last);
  }
}

TEST_CASE_FIXTURE(Sheet, "a place-holder has its place and the design's tool tip") {
  RDFieldObject& object = addField("Orders.Id");
  // A height of 256 is 0100 in the record, which makes the bottom edge easy to tell from the other
  // numbers.
  object.SetHeight(256);
  const Piece piece = format(object);
  expect(recordsOf(0, [&](TestWriter& stream) { return piece->SavePlaceholder(stream); }), 83,
         bytesOfHex("04B0 0000 05A5 0100") + text(object.GetToolTipText()));
}
