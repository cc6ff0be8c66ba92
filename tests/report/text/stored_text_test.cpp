// Texts in report files, in older archives and on the clipboard.
#include "platform/ole/ole.h"
#include "report/fields/special_fields.h"
#include "report/objects/object_records.h"
#include "support/stored.h"
#include "text_tools.h"

using namespace vr;
using namespace vr::textTest;
using stored::hex;
using stored::newClass;

namespace {

// Sends texts through records, archives and a clipboard source, and compares what arrives with
// what left. addLetter builds one text that uses many features together; checkLetter and
// checkOptions look for them in whatever came back, so a setting added to the first needs its
// check in one of the others. recordsOf and readObject take a single object to bytes and back, for
// the cases that change the format, the file version or the length in between. The rest feed bytes
// written by hand, or damaged ones, and expect a certain error and nothing left behind.
const ParagraphFormat kFormat{100,
                              200,
                              -50,
                              vrJustified,
                              300,
                              vrExactSpacing,
                              {{500, TabAlignment::Right}, {900, TabAlignment::Decimal}}};

RDTextObject& addLetter(TextReport& report) {
  report.addFormula("Net", "{Orders.Amount} * 2");
  RDTextObject& text = report.addText("Chère Ωμέγα 王 |{Customers.Name}|,\r¶you owe\t|{@Net}", kFormat, 90);
  text.suppressEmbeddedFieldBlankLines = true;
  text.SetSuppressIfDuplicated(true);
  text.SetMaxNumberOfLines(7);
  text.GetXmlTag()->name = "Letter";
  // Fields are counted from 0 through the whole text, so 1 is {@Net} in the second paragraph.
  RDFieldElement& net = *text.GetFieldElement(1);
  net.width = 1234;
  net.SetFont(RDFontColour(report.font(300), rgb(1, 2, 3)));
  changeFieldFormat(net, [&](RDFieldFormat& f) {
    f.common.edit().useSystemDefaults = false;
    f.currency.edit().decimalSymbol = "#";
    // The condition depends on the field's own value, so it has to be tied to the field's
    // definition; only a value over 200 shows three decimals.
    f.currency.SetFormula(NumericAttribute::DecimalPlaces,
                          report.conditional(kNumberAttribute, "if CurrentFieldValue > 200 then 3 else 1",
                                             net.GetFieldDefinition()));
  });
  return text;
}

void checkLetter(const TextReport& report, const RDTextObject& text) {
  REQUIRE(text.GetText() == "Chère Ωμέγα 王 [],\ryou owe\t[]");
  CHECK(text.GetParagraphs()[1]->GetFormat() == kFormat);
  CHECK(text.GetCharacterSpacing() == 90);
  const RDFieldElement& net = *text.GetFieldElement(1);
  // The definition has to be the one in the report given here. After a copy into another report
  // this shows that the field was tied to that report's formula.
  CHECK((net.GetFieldDefinition() == &report.field("@Net") && net.GetOwner() == &text && net.width == 1234));
  CHECK(*net.GetFontColour().values() == RDFontColourInstance{report.font(300), rgb(1, 2, 3)});
  // One string proves three settings: "#" as the decimal symbol, three decimals from the
  // condition, as 241 is over 200, and a formula that still calculates.
  CHECK(report.formatted(text)->GetText().find("241#000") != std::string::npos);
}

// Kept apart from checkLetter because these belong to the object. A paste of the text alone is
// checked without them.
void checkOptions(const RDTextObject& text) {
  CHECK((text.suppressEmbeddedFieldBlankLines && text.GetSuppressIfDuplicated() &&
         text.GetMaxNumberOfLines() == 7));
  CHECK(text.GetXmlTag()->name == "Letter");
}

RDTextObject& firstText(const TestReport& report) {
  return dynamic_cast<RDTextObject&>(*report.details().GetObjects()[0]);
}

// Writes the object by itself, without the report around it, and fails the test on an error. The
// format can be set to the older one.
std::string recordsOf(const TestReport& report, QMObject& object, uint16_t format = CurrentFormat) {
  std::string bytes;
  must(report.write(
      bytes, [&](QMTSLVStream& stream) { return object.SaveTSLV(stream); }, format));
  return bytes;
}

// Hands the error back instead of failing, since some cases expect one. The object is made for the
// details section of the given report, and its fields are looked up there.
ErrorCode readObject(const TestReport& report, std::string bytes, std::unique_ptr<RDReportObject>& object) {
  return report.read(std::move(bytes), [&](auto& stream) {
    return RDReportObject::CreateFromStream(stream, &report.details(), object);
  });
}

}  // namespace

TEST_CASE("A text comes back from its records, and gives the same bytes again") {
  // The copy starts empty, so the formula and the fonts that checkLetter finds in it can only come
  // from the saved bytes.
  TextReport report, copy{TestReport::Empty{}};
  addLetter(report);
  REQUIRE_FALSE(copy.load(report.save()));
  CHECK(copy.reread()->save() == copy.save());  // the first reading gave the formula of the format its name
  checkLetter(copy, firstText(copy));
  checkOptions(firstText(copy));
}

TEST_CASE("A group's name in a text follows the system's date format") {
  TextReport report;
  report.addGroup(report.field("Orders.Date"));
  RDGroupNameFieldDefinition* name = nullptr;
  must(report.fields().GetGroupNameField(GroupOwner::Report, 0, name));
  auto paragraph = report.paragraph("On ");
  paragraph->AddElement(makeRef<RDFieldElement>(*name, report.font()));
  RDTextObject& text = report.addText("Orders");
  text.AddParagraph(std::move(paragraph));
  // Taken before the change below, as this is the value that has to come back.
  const std::string system = text.GetFieldElement(0)->GetFieldFormat().date->firstSeparator;
  changeFieldFormat(*text.GetFieldElement(0), [&](RDFieldFormat& f) {
    f.date.edit().firstSeparator = "#";  // as it was elsewhere
    f.date.SetFormula(DateAttribute::MonthType, report.conditional(kNumberAttribute, "2"));
  });
  const auto opened = report.reread();
  const RDDateFieldFormat& date = firstText(*opened).GetFieldElement(0)->GetFieldFormat().date;
  // The stored "#" gives way to the system's separator, but the conditional formula of the same
  // format survives the reading.
  CHECK(date->firstSeparator == system);
  CHECK(date.HasFormulas());
}

TEST_CASE("Records that are cut short give no text") {
  TextReport report;
  RDTextObject& text = report.addText("a|{Orders.Id}", kFormat);
  const std::string bytes = recordsOf(report, text);
  const uint32_t uses = report.field("Orders.Id").GetUseCount();
  constexpr size_t kEndOfContents = 2;
  // Tries each length from nothing up to three bytes short of the whole. A cut inside the last two
  // bytes is left out, as the contents are complete by then.
  for (size_t length = 0; length < bytes.size() - kEndOfContents; ++length) {
    std::unique_ptr<RDReportObject> read;
    REQUIRE(readObject(report, bytes.substr(0, length), read));
    // A reading that fails half way may already have made the field element. The use count shows
    // that it gave its hold on the field back.
    REQUIRE((!read && report.field("Orders.Id").GetUseCount() == uses));
  }
}

TEST_CASE("The records of a paragraph") {
  RDParagraph paragraph(nullptr,
                        {1, 2, -3, vrRightAlign, 0x18000, vrMultipleSpacing, {{4, TabAlignment::Decimal}}});
  CHECK(hexOf(stored::asRecords([&](auto& stream) { return paragraph.SaveTSLV(stream); })) ==
        "40 C0 16 00 00 00 01 00 00 00 02 FF FF FF FD 03 00 01 00 00 00 00 01 80 00 "
        "40 CA 05 00 00 00 04 05 00 C1");

  const std::string older = "40 C0 11  00 00 00 01  00 00 00 00  00 00 00 00  00  00 02 ";
  const std::string tabs = "40 CA 05 00 00 00 04 01  40 CA 05 00 00 00 04 03 ";
  std::unique_ptr<RDParagraph> read;
  auto load = [&](const std::string& bytes) {
    return stored::fromRecords(
        hex(bytes), [&](auto& stream) { return RDParagraph::CreateFromStream(stream, nullptr, read); });
  };
  REQUIRE(load(older + "00 00 " + tabs + "00 C1") == 0);
  // Members that the shorter record doesn't set have their defaults. Two stops at the same
  // position both stay, in the order they were stored.
  CHECK(read->GetFormat() ==
        ParagraphFormat{.leftIndent = 1, .tabStops = {{4, TabAlignment::Right}, {4, TabAlignment::Left}}});
  CHECK(load(older + "00 01 " + tabs + "00 C1") == 14596);  // no element has that tag
  CHECK(load(older + "00 00 " + tabs + "00 65") == 14565);
  // The first load had filled this pointer, so a failed load also has to empty it.
  CHECK_FALSE(read);
}

TEST_CASE("A text without paragraphs or runs is read with an empty one") {
  TextReport report;
  // The first round stores no paragraph at all, the second a paragraph without runs. Both have to
  // come back with one plain run that has a font, so that callers find something to ask.
  for (const bool withParagraph : {false, true}) {
    RDTextObject bare(&report.details());
    if (withParagraph) bare.AddParagraph(std::make_unique<RDParagraph>());
    std::unique_ptr<RDReportObject> read;
    REQUIRE_FALSE(readObject(report, recordsOf(report, bare), read));
    CHECK((static_cast<RDTextObject&>(*read).IsSinglePlainRun() && read->GetFont()));
  }
}

TEST_CASE("Symbols are stored in their own range") {
  TextReport report;
  auto text = RDTextObject::CreateWithText(&report.details(), "aé", report.font(200, kSymbolCharset));
  const std::string bytes = recordsOf(report, *text);
  // In the symbol charset 0xF000 is added to a character's code: "a" is 61 and becomes F061, "é"
  // is E9 and becomes F0E9. Reading takes it off again.
  CHECK(bytes.find("\uF061\uF0E9") != std::string::npos);
  std::unique_ptr<RDReportObject> read;
  REQUIRE_FALSE(readObject(report, bytes, read));
  CHECK(static_cast<RDTextObject&>(*read).GetText() == "aé");
}

TEST_CASE("Fonts are scaled on their way to and from the older format") {
  TextReport report;
  report.definition().settings.olderTextLayout = true;
  report.definition().settings.fontSizePercent = 80;
  RDTextObject& text = report.addText("a");
  const std::string older = recordsOf(report, text, OlderFormat);
  // Scaling applies to what is written; the text in memory has to keep its size.
  CHECK(text.GetFont() == report.font(200));
  // At 80 percent the size 200 is written as 200 / 0.8 = 250. A report of the current file version
  // takes the 250 as it stands, one of the older version takes 80 percent of it and is back at
  // 200.
  for (auto [version, size] : {std::pair{kCurrentFileVersion, 250}, {kOlderFileVersion, 200}}) {
    report.document().fileVersion = version;
    std::unique_ptr<RDReportObject> read;
    REQUIRE_FALSE(readObject(report, older, read));
    CHECK(read->GetFont()->GetSize() == size);
  }
}

TEST_CASE("A text does not shrink when it is saved in the older format") {
  TextReport report;
  report.document().fileVersion = kOlderFileVersion;
  report.definition().settings.olderTextLayout = true;
  for (const int32_t percent : {90, 85, 33, 100})
    for (const int32_t size : {160, 190, 200, 210, 480}) {
      CAPTURE(percent);
      report.definition().settings.fontSizePercent = percent;
      auto text = RDTextObject::CreateWithText(&report.details(), "a", report.font(size));
      std::unique_ptr<RDReportObject> read;
      REQUIRE_FALSE(readObject(report, recordsOf(report, *text, OlderFormat), read));
      CHECK(read->GetFont()->GetSize() == size);
    }
}

TEST_CASE("A count that does not fit its word is refused before anything is written") {
  TextReport report;
  RDTextObject& text = report.addText("a");
  // One more than a 16-bit word can hold. Cut to a word, the count would be 0 and the stops would
  // no longer match it.
  text.GetParagraphs()[0]->EditFormat().tabStops.resize(65536);
  QMMemFile file;
  QMTSLVStream stream(&file, kRecordVersion);
  CHECK(text.SaveTSLV(stream) == error::notSupported);
  // The refusal comes before the first record, so even after a flush the file is empty and no half
  // paragraph is in it.
  CHECK((!stream.Flush() && file.GetBytes().empty()));
}

TEST_CASE("A text in a cell has a record around its own") {
  TextReport report;
  RDTextObject& grid = report.addText("stands for a cross-tab");
  grid.SetPosition({100, 200});
  const RDReportObjectFormat format;
  const RDTextObjectInCrossTab::CellFormat look{vrRightAlign, format, report.font(300)->GetKey(), Color(4)};
  auto cell = RDTextObjectInCrossTab::CreateInCrossTabCell(grid, "Total", &look);
  cell->SetPosition({10, 20});
  const std::string bytes = recordsOf(report, *cell);
  // The second byte belongs to the outer record. The cast matters, as 167 is negative where char
  // is signed.
  CHECK(uint8_t(bytes[1]) == 167);
  RDTextObjectInCrossTab read;
  // Reads into an object that exists already, and takes the grid as a parameter because the cell's
  // place depends on it.
  REQUIRE_FALSE(report.read(bytes, [&](auto& stream) { return read.LoadRecordsInCrossTab(stream, grid); }));
  CHECK((read.GetText() == "Total" && read.GetHorAlignment() == vrRightAlign &&
         read.GetFont() == report.font(300)));
  // The cell's position is added to that of the grid: 100 + 10 and 200 + 20.
  CHECK((read.GetPosition() == Point{110, 220} && !read.CanCopy() && !read.CanMove()));
}

TEST_CASE("Texts of older reports") {
  const std::string v = hex("00 05"), none = hex("00 00"), zero = hex("00 00 00 00"),
                    one = hex("01 00 00 00");
  // An MFC archive numbers classes and objects together as they first appear: the text's class is
  // 1 and the text 2, the container's 3 and 4, the paragraph's 5 and 6. A new class or object put
  // in ahead of these shifts the numbers.
  const std::string text = hex("02 00"), paragraph = hex("06 00");  // their numbers in the archive
  // Builds the whole archive around the parts that vary: the version of the text, that of its
  // paragraph, and what a later text version adds at the end.
  auto archived = [&](std::string version, std::string paragraphVersion, std::string more) {
    const std::string greekLook = newClass("RDFontColour") + v + v + "\5Arial" + hex("00 A1 00") + zero +
                                  hex("C8 00 00 00  0F 00 00 A8") + zero + zero + v + none;
    return newClass("RDTextObject") + v + newClass("RDSectionContainerRef") + v + none + zero + zero +
           std::string(32, '\0') + none + none + hex(version) + one +                     //
           newClass("RDParagraph") + hex(paragraphVersion) + text + one +                 //
           newClass("RDTextElement") + v + paragraph + greekLook + v + hex("02 D9 EC") +  //
           one + zero + hex("FF FF FF FF") + one + newClass("RDTabStop") + v + paragraph + one +
           hex("03 00") + hex("02 00") + hex("00 00 01 00") + hex(more);
  };
  const struct {
    std::string bytes;
    uint32_t code;
    uint16_t mostLines = 0;
  } cases[] = {
      {archived("00 05", "00 05", ""), 0},
      {archived("01 05", "00 05", "01 00 09 00"), 0, 9},
      {archived("02 05", "00 05", ""), 14598},
      {archived("00 05", "01 05", ""), 14598},
  };
  for (const auto& c : cases) {
    TextReport report;
    QMMemFile file(c.bytes);
    QMArchive archive(file, CArchive::load, &report.document());
    std::unique_ptr<RDTextObject> read;
    REQUIRE(archive.ReadObject(read).value == c.code);
    if (c.code) continue;
    CHECK(read->GetText() == "Ωμ");
    CHECK(read->GetParagraphs()[0]->GetFormat() == ParagraphFormat{.leftIndent = 1,
                                                                   .firstLineIndent = -1,
                                                                   .alignment = 2,
                                                                   .tabStops = {{1, TabAlignment::Right}}});
    CHECK((read->GetSuppressIfDuplicated() && read->GetMaxNumberOfLines() == c.mostLines));
    // The option is stored only where the line limit is, so texts of the first version come back
    // with it off.
    CHECK(read->suppressEmbeddedFieldBlankLines == (c.mostLines != 0));
  }
}

TEST_CASE("An object, or only its text, is copied into another report") {
  TextReport report, other;
  RDTextObject& letter = addLetter(report);
  COleDataSource data;
  // doctest runs the whole case again for each subcase, so both begin with fresh reports and an
  // empty data source.
  SUBCASE("object") {
    std::unique_ptr<RDReportObject> pasted;
    REQUIRE_FALSE(letter.CopyToClipboard(data, {}));
    REQUIRE_FALSE(RDReportObject::CreateFromDataObject(data, &other.details(), pasted));
    checkLetter(other, dynamic_cast<RDTextObject&>(*pasted));
    checkOptions(dynamic_cast<RDTextObject&>(*pasted));
  }
  SUBCASE("text") {
    RDTextObject pasted(&other.details());
    REQUIRE_FALSE(letter.CopyToDataSource(data));
    // For other programs a paragraph ends in "\r\n", and a field is a pair of brackets. The paste
    // below still brings real fields, which plain text couldn't.
    CHECK(data.data(CF_UNICODETEXT) == "Chère Ωμέγα 王 [],\r\nyou owe\t[]");
    REQUIRE_FALSE(pasted.PasteFromDataObject(data));
    checkLetter(other, pasted);
  }
}

TEST_CASE("Damaged blocks of text answer errors and change nothing") {
  TextReport report, other;
  const ClipFormat own = RDTextObject::GetOwnClipboardFormat();
  COleDataSource data;
  REQUIRE_FALSE(report.addText("a|{Orders.Id}|\r¶b", kFormat).CopyToDataSource(data));
  const std::string whole = *data.data(own);
  RDTextObject& target = other.addText("kept");
  const std::string before = other.save();
  auto paste = [&](std::string block) {
    // Replaces our own format alone. The plain text from the copy is still in the source, and a
    // damaged block must not make the paste fall back to it.
    data.CacheGlobalData(own, std::move(block));
    return target.PasteFromDataObject(data);
  };
  for (size_t length = 0; length < whole.size(); ++length) REQUIRE(paste(whole.substr(0, length)));
  // The first word is replaced here, and in the next line the second, with the rest of the block
  // intact. The last one is well formed but begins with an object that isn't a text, so it has a
  // definite error.
  CHECK(paste(hex("FF FF") + whole.substr(2)));
  CHECK(paste(hex("01 00 FF FF") + whole.substr(4)));
  CHECK(paste(hex("01 00 01 00") + newClass("RDLineObject") + whole) == error::notSupported);
  // Compared once after all the attempts: a single one that changed the text, or left a field or
  // font in the report, would show in the saved bytes.
  CHECK(other.save() == before);
}
