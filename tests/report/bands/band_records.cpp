/*
 * Checks how pairs, areas, sections and rulers are stored, as tagged records and as archives, by
 * reading them back and comparing fields or whole saves. Current forms go through the classes' own
 * save and load calls. For older and damaged forms the tests write the records or archive words
 * themselves and vary a few values by table row, so that an expected code can be traced to its
 * cause. The last two tests store one section or one group by itself and load it again.
 */
#include "bands_report.h"
#include "support/stored.h"

using namespace vr;
using stored::hex;

namespace {

// Writes the details as older reports hold them. Stand-ins give the objects their numbers.
struct OlderDetails {
  // The highest number that reading accepts here: 1280 also loads, while 1282 gives 14598.
  uint16_t version = 1281;
  bool sectionFirst = false;  // as when a line of an earlier section ends in it
  // Puts the one section into the footer area instead of the header area, which reading answers
  // with 14596.
  bool inFooter = false;

  // Their addresses are what lets a first mention be told from a repeated one. areas is indexed by
  // the header flag, so areas[1] is the header area.
  CObject report, pair, areas[2], section, ruler;
  QMArchive* out = nullptr;
  std::vector<CObject*> written;

  void words(std::initializer_list<uint16_t> all) {
    for (uint16_t word : all) must(out->WriteWord(word));
  }
  // A repeated mention becomes a reference and returns false, which ends the recursion: a pair
  // writes its areas, and these write the pair again. After a first mention the caller must write
  // the object's body.
  bool begin(CObject& object, const char* className) {
    if (std::ranges::count(written, &object)) {
      must(out->WriteObject(&object));
      return false;
    }
    must(out->WriteClass(*findArchivedClass(className)));
    // Numbered before its body is written, because the body can refer back to it, and after its
    // class, which takes a number of its own.
    out->MapObject(written.emplace_back(&object));
    return true;
  }
  // Areas and the section share this layout and differ in the two isSection words. The test
  // expects underlaySection on the section.
  void options(bool isSection) {
    words({1280, 1280, 4, 1, isSection, 1, 1, 0, 0, 0, 0, 0, 0, isSection, 0xFFFF, 0xFFFF});
    words({1280, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  }
  void writePair() {
    if (!begin(pair, "RDDetailArea")) return;
    words({1280});
    must(out->WriteObject(&report));
    words({1280, 4, 0});
    writeArea(true);
    writeArea(false);
    // The 3 is the number of copies. It is written for 1280 too, but there copiesToPrint is
    // expected to stay 1.
    words({version, 3});
  }
  void writeArea(bool header) {
    if (!begin(areas[header], "RDArea")) return;
    words({1280});
    options(false);
    // A reference if the area was reached through its pair. If the section came first, the pair's
    // whole body is nested here.
    writePair();
    // The word after the flag tells whether a section follows: with inFooter false it is 1 for the
    // header and 0 for the footer.
    words({1280, 4, 0, 1280, header, header != inFooter, 0});
    if (header != inFooter) writeSection();
    words({0, 0});
  }
  void writeSection() {
    if (!begin(section, "RDDetailSection")) return;
    words({1280});
    writeArea(!inFooter);
    words({1280, 4, 0, 1280, 1, 1280, 0, 777, 0});
    // The result can be ignored: the section's body is written once, so the ruler is new here.
    begin(ruler, "RDVerticalRulerDefinition");
    words({1280, 0, 0, 1280});
    // begin() has already numbered the section, so this writes a reference, the ruler's way back
    // to its section.
    writeSection();
    options(true);
    words({0, 0, 1280});
  }

  // The report is mapped first on both sides, so that the reference written for it loads as the
  // definition of the report being read into.
  ErrorCode read(BandsReport& into, std::unique_ptr<RDDetailArea>& details) {
    QMMemFile file(stored::asArchive([&](QMArchive& archive) {
      out = &archive;
      archive.MapObject(&report);
      // The section brings in its area, and the area the pair, so writePair() then adds just a
      // reference.
      if (sectionFirst) writeSection();
      writePair();
      return ErrorCode{};
    }));
    QMArchive archive(file, CArchive::load, &into.document());
    archive.MapObject(&into.definition());
    RDSection* early = nullptr;
    // Objects must be read in the order they were written. With 1282 this first read already
    // fails, and its code is returned.
    if (sectionFirst)
      if (auto e = archive.ReadBorrowedObject(early)) return e;
    return archive.ReadObject(details);
  }
};

ErrorCode readPair(const TestReport& report, std::string bytes, std::unique_ptr<RDAreaPair>& pair) {
  return report.read(bytes, [&](QMTSLVStream& stream) { return RDAreaPair::CreateFromStream(stream, pair); });
}

}  // namespace

TEST_CASE("The stored forms of a section's place") {
  RDSectionIdentifier place{{{AreaKind::Group, 2}, false}, 5}, read;
  // Records put the high byte first, the archive the low byte: group 2 is 0002 in one and 0200 in
  // the other.
  const std::string records = stored::asRecords([&](auto& stream) { return place.SaveTSLV(stream); });
  CHECK(records == hex("40 9D 0D  40 9C 08  40 9B 03  03 0002  0000  0005"));
  CHECK_FALSE(stored::fromRecords(records, [&](auto& stream) { return read.LoadTSLV(stream); }));
  CHECK(read == place);
  CHECK(stored::asArchive([&](auto& archive) { return place.Serialize(archive); }) ==
        hex("0005 0300 0200  0005 0000  0005 0500"));
  // The first word is 1281, one above the 1280 that Serialize wrote, and the higher version is
  // refused.
  CHECK(stored::fromArchive(hex("0105 0300 0200"), [&](auto& archive) { return read.Serialize(archive); }) ==
        14598);
}

TEST_CASE("Pairs, areas, sections and rulers are read back as they were") {
  BandsReport report;
  RDGroupAreaPair& group = report.addGroup(report.field("Customers.Country"));
  group.keepGroupTogether = true;
  group.groupIndent = -40;
  group.GetXmlTag().name = "Country";
  group.GetFooterArea().suppressXmlTags = true;
  report->GetDetailArea()->copiesToPrint = 3;
  RDSection& second = report.addSection(group.GetFooterArea(), 999);
  REQUIRE(second.SetName("Totals"));
  // The box ends in another section and hangs on one guideline of the section and one of the
  // report, hence the 2 connections checked below.
  RDDrawingObject& box = report.addBox(second, {10, 20}, report.section("PF"), {30, 40});
  box.AttachToGuidelines(second.AddGuideline(20, false));
  box.AttachToGuidelines(report->AddGuideline(10));
  report.details().FillWithGuidelines(220, false);  // an empty ruler

  TestReport copy{TestReport::Empty{}};
  REQUIRE_FALSE(
      copy.read(report.save(), [&](auto& s) { return RDReportDefinition::LoadTSLV(copy.document(), s); }));
  const RDReportDefinition& read = copy.definition();
  CHECK(BandsReport::abbreviations(read.GetSections()) == report.order());
  CHECK((read.GetGroupAreaPair(0)->groupIndent == -40 && read.GetDetailArea()->copiesToPrint == 3));
  RDSection& totals = *read.GetSection(AreaKind::Group, 1, 0, false);
  CHECK((totals.GetName() == "Totals" && totals.GetHeight() == 999 && totals.GetArea()->suppressXmlTags));
  CHECK(totals.GetObjects()[0]->GetConnections().GetSize() == 2);
  CHECK((copy.details().GetRuler() && !read.GetSections()[0]->GetRuler()));
  // Equal saves also cover the settings that are not compared one by one.
  CHECK(copy.save() == report.save());
}

TEST_CASE("Records of a pair that are older, or damaged") {
  BandsReport report;
  RDGroupAreaPair& group = report.addGroup(report.field("Customers.Country"));
  // Must not turn up in the pair that is read: the first record below holds two shorts and no
  // indent, so 0 is expected.
  group.groupIndent = 40;
  auto records = [&](auto write) {
    std::string bytes;
    must(report.write(bytes, write));
    return bytes;
  };
  // The first row loads. Each other row changes one value of it: the version, the opening tag, the
  // kind in the identifier or the closing tag.
  const struct {
    uint16_t tag, version;
    AreaKind placeKind;
    uint16_t end;
    uint32_t result;
  } cases[] = {
      {136, 0x700, AreaKind::Group, 137, 0},     {136, 0x701, AreaKind::Group, 137, 14598},
      {138, 0x700, AreaKind::Group, 137, 14596}, {136, 0x700, AreaKind::Page, 137, 14596},
      {136, 0x700, AreaKind::Group, 135, 14565},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    const std::string bytes = records([&](QMTSLVStream& stream) {
      must(stream.BeginRecord(c.tag, c.version, 1));
      must(stream.WriteShort(1));
      must(stream.WriteShort(0));
      must(stream.EndRecord());
      must(RDAreaPairIdentifier{c.placeKind}.SaveTSLV(stream));
      must(group.GetHeaderArea().SaveTSLV(stream));
      must(group.GetFooterArea().SaveTSLV(stream));
      must(group.GetGroupOptions().SaveToStream(stream));
      must(stream.BeginRecord(c.end, 0x700, 0));
      return stream.EndRecord();
    });
    std::unique_ptr<RDAreaPair> pair;
    CHECK(readPair(report, bytes, pair).value == c.result);
    auto* read = dynamic_cast<RDGroupAreaPair*>(pair.get());
    // After a failure the left side has to be false, which a null pair gives.
    CHECK((read && read->repeatGroupHeader && read->groupIndent == 0) == !c.result);
  }

  const std::string whole =
      records([&](QMTSLVStream& stream) { return report->GetDetailArea()->SaveTSLV(stream); });
  // Cuts the stored pair at each length from nothing to five bytes short, and expects an error
  // each time.
  for (size_t size = 0; size + 4 < whole.size(); ++size) {
    std::unique_ptr<RDAreaPair> pair;
    CHECK(readPair(report, whole.substr(0, size), pair));
  }
}

TEST_CASE("The details of an older report") {
  const struct {
    uint16_t version;
    bool sectionFirst, inFooter;
    uint32_t result;
    uint16_t copies;
  } cases[] = {
      {1281, false, false, 0, 3},  {1280, false, false, 0, 1}, {1281, true, false, 0, 3},
      {1282, false, false, 14598}, {1282, true, false, 14598}, {1281, false, true, 14596},
      {1281, true, true, 14596},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    BandsReport report;
    std::unique_ptr<RDDetailArea> details;
    REQUIRE(OlderDetails{c.version, c.sectionFirst, c.inFooter}.read(report, details).value == c.result);
    if (!details) continue;
    CHECK(details->copiesToPrint == c.copies);
    const RDSection& section = *details->GetHeaderArea().GetSections()[0];
    CHECK((section.GetAbbreviation() == "D" && section.GetHeight() == 777));
    CHECK(section.GetSectionOptions()->underlaySection);
    CHECK(section.GetRuler()->GetReportDefinition() == &report.definition());
  }
}

TEST_CASE("A deleted section comes back from what undo keeps") {
  BandsReport report;
  RDArea& area = *report.details().GetArea();
  RDSection& section = report.addSection(area, 500);
  // A section after the deleted one, so that the restored one has to go back between two others,
  // at index 1.
  report.addSection(area);
  section.GetDesignOptions().edit().suppressIfBlank = true;
  section.suppressXmlTags = true;
  report.addBox(section, {10, 20}, section, {30, 40}).AttachToGuidelines(section.AddGuideline(20, false));
  const std::string before = report.save();

  QMMemFile file;
  std::vector<StoredSectionObject> objects;
  {
    // Closed at the end of the block, so that its buffer has reached the file before restore()
    // takes the bytes.
    QMArchive archive(file, CArchive::store, &report.document(), true);
    REQUIRE_FALSE(section.StoreToArchive(archive, objects));
  }
  report->RemoveSection(section, true);
  // Opens a new file on each call, so the refused attempt does not move the reading position of
  // the next.
  auto restore = [&](std::span<const StoredSectionObject> from, std::unique_ptr<RDSection>& restored) {
    QMMemFile kept(file.GetBytes());
    QMArchive archive(kept, CArchive::load, &report.document(), true);
    return RDSection::LoadFromArchive(archive, area, 1, from, restored);
  };
  std::unique_ptr<RDSection> restored;
  // One empty entry does not match what StoreToArchive put into objects, and loading refuses it.
  CHECK(restore(std::vector<StoredSectionObject>(1), restored) == error::notSupported);
  REQUIRE_FALSE(restore(objects, restored));
  report->InsertSection(std::move(restored));
  CHECK(report.save() == before);
}

TEST_CASE("A group comes back with its settings, and its areas without their sections") {
  BandsReport report;
  QMMemFile file;
  {
    // Counted from 0 here: 2 comes back as group number 3 and in the abbreviation GF3.
    RDGroupAreaPair group(2, &report.definition());
    group.repeatGroupHeader = true;
    group.groupIndent = 90;
    group.GetXmlTag().name = "Region";
    RDArea& footer = group.GetFooterArea();
    footer.SetName("RegionTotals");
    footer.dispatchId = 500;
    footer.GetOptions().edit().hideForDrillDown = true;
    footer.GetXmlTag().name = "Totals";
    REQUIRE_FALSE(group.StoreToArchive(file));
  }
  QMMemFile kept(file.GetBytes());
  std::unique_ptr<RDGroupAreaPair> read;
  REQUIRE_FALSE(RDGroupAreaPair::LoadFromArchive(kept, report.definition(), read));
  CHECK((read->GetGroupNumber() == 3 && read->repeatGroupHeader && read->groupIndent == 90));
  CHECK(read->GetXmlTag().name == "Region");
  RDArea& footer = read->GetFooterArea();
  CHECK((footer.GetName() == "RegionTotals" && footer.dispatchId == 500));
  CHECK(footer.GetXmlTag().name == "Totals");
  CHECK_FALSE(footer.IsDrillDownVisible());
  CHECK(read->AddSection(read->CreateSection(false, 0)).GetAbbreviation() == "GF3");
}
