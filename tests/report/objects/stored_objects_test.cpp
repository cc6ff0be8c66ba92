/*
 * Tests that objects survive storage and that damaged data leave a report as it was. A report
 * filled with objects of many kinds goes through three channels: a saved file, the records of a
 * single object, and clipboard blocks. Whole data have to give the same descriptions or records
 * again; data that are cut short or name an unfit class have to be refused. Further tests cover
 * guidelines, conditional formulas, a subreport with an open view, and boxes in an older archive
 * layout.
 */
#include <doctest/doctest.h>

#include "design.h"
#include "framework/document/history.h"
#include "platform/window/script.h"
#include "report/bands/rulers.h"
#include "report/objects/guideline.h"
#include "report/objects/object_clipboard.h"
#include "support/folder.h"
#include "support/stored.h"

using namespace vr;

namespace {

struct Filled : Design {
  Filled() { fill(); }
  // Offers the bytes as clipboard data and reads them by the way that belongs to the format: one
  // object, or a list. The objects are dropped on return and never join the section.
  ErrorCode paste(std::string bytes, ClipFormat format = objectClipboardFormat()) {
    COleDataSource data;
    data.CacheGlobalData(format, std::move(bytes));
    std::vector<std::unique_ptr<RDReportObject>> objects(1);
    const ErrorCode failure = format == objectClipboardFormat()
                                  ? RDReportObject::CreateFromDataObject(data, &details(), objects[0])
                                  : pasteObjects(
                                        data, [&](size_t) { return &details(); }, objects);
    // Success and an object have to go together. The list may come back empty after a failure,
    // hence the test before objects[0].
    CHECK(!failure == (!objects.empty() && objects[0]));
    return failure;
  }
};

// Gives the records of one object alone, without the report around it.
std::string recordsOf(const TestReport& report, QMObject& object) {
  std::string bytes;
  must(report.write(bytes, [&](QMTSLVStream& stream) { return object.SaveTSLV(stream); }));
  return bytes;
}

}  // namespace

TEST_CASE_FIXTURE(Filled, "Every kind goes into a file and back, and is saved the same again") {
  addLinkedSubreport().SetRect({0, 1000, 3000, 1500});
  TestFolder folder;
  must(document().SaveToFile(folder / "a.rpt", false));
  Design opened{TestReport::Empty{}};
  must(opened.document().OpenDocumentFile(folder / "a.rpt", QMDoc::OpenToEdit));

  CHECK(opened.describeAll() == describeAll());
  // The descriptions hold no position, so the rectangles are compared here.
  for (int32_t i = 0; i < details().GetObjects().GetSize(); ++i)
    CHECK(opened.details().GetObjects()[i]->GetFullRect() == details().GetObjects()[i]->GetFullRect());
  CHECK(bytesOf(opened.first<RDBlobFieldObject>().GetPictureData()) == writePng(picture()));
  // This is the line from the details to the footer; reading has to enter it in the section where
  // it ends as well.
  CHECK(opened.reportFooter().GetSpanningObjects().size() == 1);
  CHECK(opened.save() == save());

  auto& links = opened.first<RDSubreportObject>().GetPromptingVarLinks()->GetLinks();
  REQUIRE(links.GetSize() == 1);
  REQUIRE(links[0]->IsComplete());
  CHECK(links[0]->GetParameterField()->GetName() == "Customer");
  // Equal addresses show that the link was tied to the fields of the opened report, not just to
  // fields of the same name.
  CHECK(links[0]->GetMainReportField() == &opened.field("Customers.Id"));
  CHECK(links[0]->GetSubreportField()->GetReportDefinition() ==
        opened.first<RDSubreportObject>().GetSubreportDefinition());
}

TEST_CASE_FIXTURE(Filled, "Records that are cut at any byte give no object, and leave nothing behind") {
  addLinkedSubreport();
  // Descriptions and the use count are taken before the loop, so that a failed reading that kept a
  // hold on a field shows up afterwards.
  const auto before = describeAll();
  const uint32_t uses = field("@Net").GetUseCount();
  for (auto& object : details().GetObjects()) {
    CAPTURE(object->GetName());
    const std::string whole = recordsOf(*this, *object);
    std::unique_ptr<RDReportObject> made;
    auto create = [&](QMTSLVStream& stream) {
      return RDReportObject::CreateFromStream(stream, &details(), made);
    };
    size_t cut = 0;
    // Reading gives an error, which counts as true, for each shorter piece, and the loop stops at
    // the first piece that is enough. Until then no object may come out.
    for (; cut < whole.size() && read(whole.substr(0, cut), create); ++cut) REQUIRE_FALSE(made);
    CHECK(made);
    CHECK(whole.size() - cut <= 4);  // only the mark behind it may be missing
  }
  // Only a saved document holds the data of an OLE object. Without them it becomes a picture, and the user is
  // told.
  const std::string becamePicture =
      "nobody answered \"The program that made this OLE object is not installed.\n"
      "The object is shown as a static picture.\"\n";
  std::string told = DialogScript::failures();
  while (told.starts_with(becamePicture)) told.erase(0, becamePicture.size());
  CHECK(told == "");
  CHECK(describeAll() == before);
  CHECK(field("@Net").GetUseCount() == uses);
  CHECK(definition().GetSubreportObjects().size() == 1);
  CHECK(reportFooter().GetSpanningObjects().size() == 1);
  // The name still belongs to the field object. Had a discarded object with the same name released
  // it, the text object could take it now.
  CHECK_FALSE(first<RDTextObject>().SetName("NetAmount"));
}

TEST_CASE_FIXTURE(Filled, "Objects are copied into another report with their formats and fields") {
  Design other;
  other.details().SetHeight(2000);
  for (auto& object : details().GetObjects()) {
    CAPTURE(object->GetName());
    COleDataSource data;
    std::unique_ptr<RDReportObject> pasted;
    must(object->CopyToClipboard(data, Point{1000, 0}));
    CHECK(data.data(descriptorClipboardFormat())->size() == 50);
    must(RDReportObject::CreateFromDataObject(data, &other.details(), pasted));
    REQUIRE(pasted);
    // The pasted object need not lie where the original does, so it is moved there before the
    // section takes it over.
    pasted->SetPosition(object->GetPosition());
    other.add(std::move(pasted));
  }
  CHECK(other.describeAll() == describeAll());
  // The other report had no such formula before; it was made there by pasting the object that
  // shows it.
  CHECK(static_cast<RDFormulaFieldDefinition&>(other.field("@Net")).GetFormulaText() ==
        "{Orders.Amount} * 2");
}

TEST_CASE_FIXTURE(Filled, "A pasted picture has a stream of its own, and a pasted name is not taken twice") {
  RDReportObject* two[] = {&first<RDBlobFieldObject>(), &first<RDFieldObject>()};
  COleDataSource data;
  std::vector<std::unique_ptr<RDReportObject>> pasted;
  must(copyObjects(two, data, {}));
  must(pasteObjects(
      data, [&](size_t) { return &details(); }, pasted));
  REQUIRE(pasted.size() == 2);
  CHECK(static_cast<RDBlobFieldObject&>(*pasted[0]).GetStreamNumber() !=
        first<RDBlobFieldObject>().GetStreamNumber());
  // The pasted objects are destroyed first, because it is their end that could wrongly free the
  // name of the original.
  pasted.clear();
  CHECK_FALSE(first<RDTextObject>().SetName("NetAmount"));
}

TEST_CASE_FIXTURE(Filled,
                  "Blocks that are cut short, name a foreign class or claim too much change nothing") {
  const std::string before = save();
  for (auto& object : details().GetObjects()) {
    if (object->IsOleObject()) continue;  // its data lie beside the block
    CAPTURE(object->GetName());
    COleDataSource data;
    must(object->CopyToClipboard(data, {}));
    const std::string whole = *data.data(objectClipboardFormat());
    // Each shorter piece, the empty one included, has to be refused.
    for (size_t cut = 0; cut < whole.size(); ++cut) REQUIRE(paste(whole.substr(0, cut)));
    // As a 16-bit number the two bytes in front say 65535, while a single block follows.
    CHECK(paste("\xFF\xFF" + whole, objectsClipboardFormat()) == error::notSupported);
  }
  // These classes are known to the archive, yet none of them may be made from a block of this
  // format.
  for (std::string name : {"RDReportObjectFormat", "RDSubreportObject", "RDFieldObjectInCrossTab"}) {
    QMMemFile file;
    QMArchive archive(file, CArchive::store, &document(), true);
    must(archive.WriteClass(*findArchivedClass(name)));
    must(archive.Close());
    // The 400 zero bytes give a reader something to go on with, so the refusal is due to the class
    // and not to the end of the data.
    CHECK(paste(std::string(file.GetBytes()) + std::string(400, '\0')) == error::notSupported);
  }
  CHECK(save() == before);
}

TEST_CASE_FIXTURE(Filled, "Guidelines come back with what hangs on them") {
  RDFieldObject& net = first<RDFieldObject>();
  REQUIRE(net.AttachToGuidelines(definition().AddGuideline(100)));
  // This guideline lies at the baseline of the field, so the field can be attached to it where it
  // stands. The field then hangs on two: one of the report and one of its section.
  RDGuideline& baseline = details().AddGuideline(*net.GetBaseline(), false);
  REQUIRE(net.AttachToGuidelines(baseline));

  Design copy{TestReport::Empty{}};
  copy.document().rootStorage = document().rootStorage;
  // The answer has to be ready before the reading asks the question; the check on failures shows
  // that no other question came up.
  DialogScript::answer("shown as a static picture", IDOK);  // the OLE object, whose data were not saved
  must(copy.read(
      save(), [&](QMTSLVStream& stream) { return RDReportDefinition::LoadTSLV(copy.document(), stream); }));
  CHECK(DialogScript::failures() == "");
  const std::vector<RDReportObject*> hanging{&copy.first<RDFieldObject>()};
  // The guideline has to hold the object of the copy. The next check goes the other way, from the
  // object to the guideline.
  CHECK(copy.definition().GetGuideline(0)->GetObjects() == hanging);
  CHECK(copy.first<RDFieldObject>().FindGuidelineConnection() == copy.details().GetGuideline(0));

  Design bare;
  RDGuideline& orphan = bare.definition().AddGuideline(100);
  // The record names an object that hangs on the guideline, but this report has none, so the
  // reading is refused and the guideline stays empty.
  CHECK(bare.read(recordsOf(*this, *definition().GetGuideline(0)), [&](QMTSLVStream& stream) {
    return orphan.LoadFromStream(stream);
  }) == error::notSupported);
  CHECK(orphan.GetObjects().empty());
}

TEST_CASE_FIXTURE(Design, "A field that follows the system comes back with its conditional formulas") {
  RDFieldObject& amount = addField(field("Orders.Amount"));
  RDFieldFormat format = *amount.GetFieldFormat();
  REQUIRE(format.common->useSystemDefaults);
  // The format still follows the system here; a formula on it has to be stored all the same, even
  // though its values are not the user's own.
  format.currency.SetFormula(NumericAttribute::SuppressIfZero, conditional(kFlagAttribute, "true"));
  must(amount.SetFieldFormat(format));
  const auto opened = reread();
  CHECK(opened->details().GetObjects()[0]->GetFieldFormat()->currency.HasFormulas());
}

TEST_CASE_FIXTURE(Design, "A subreport whose view refuses to close keeps its links") {
  struct View : QMView {
    void OnUpdate(QMView*, int32_t, QMChangeData*) override {}
    // Refuses as long as agrees is false. Once it agrees, it takes itself out of the document, for
    // which the document pointer has to be set before the view is added.
    bool Close() override {
      if (!agrees) return false;
      document->RemoveView(*this);
      return true;
    }
    RDReportDocument* document = nullptr;
    bool agrees = false;
  } view;
  RDSubreportObject& object = addLinkedSubreport();
  (view.document = object.GetSubreportDocument())->AddView(view);
  CHECK_FALSE(object.ReleaseExternalData());
  // A refused release must change nothing, so the link is still there and the same call can
  // succeed later.
  CHECK(object.GetPromptingVarLinks()->GetLinks().GetSize() == 1);
  view.agrees = true;
  CHECK(object.ReleaseExternalData());
  CHECK_FALSE(object.GetSubreportDocument());
}

TEST_CASE_FIXTURE(Design, "A box of an older report, with either version of its format") {
  const struct {
    uint16_t formatVersion, boxVersion;
    uint32_t result;
    // Only the format version 1281 brings a tool tip. Version 1282 of the format and 1281 of the
    // box are refused with 14598; those rows leave the text null, and the loop goes on before
    // reading it.
    const char* toolTip;
  } cases[] = {{1280, 1280, 0, ""}, {1281, 1280, 0, "tip"}, {1282, 1280, 14598}, {1281, 1281, 14598}};
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    // Plain objects that only lend their addresses: the archive counts each mapped object, and the
    // numbers have to match those the reader will give.
    CObject section, box, container, format;
    QMMemFile file(stored::asArchive([&](QMArchive& out) {
      auto words = [&](std::initializer_list<uint16_t> all) {
        for (uint16_t word : all) must(out.WriteWord(word));
      };
      // Does by hand what storing an object would do: the class comes first, then the object takes
      // its number, and then its contents follow, beginning with a version.
      auto begin = [&](CObject& object, const char* className) {
        must(out.WriteClass(*findArchivedClass(className)));
        out.MapObject(&object);
        words({1280});
      };
      // The section is mapped first here and the details are mapped first when reading, so both
      // have the same number and the references below lead to the details.
      out.MapObject(&section);
      begin(box, "RDBoxObject");
      begin(container, "RDSectionContainerRef");
      must(out.WriteObject(&section));
      // A 32-bit number is written as two words, the lower one first: 700, 0 is 700 and 20, 0 is
      // 20.
      words({700, 0, 20, 0});                                   // where it begins
      words({0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});  // no connections; size and insets
      begin(format, "RDReportObjectFormat");
      words({c.formatVersion, 0, 2, 6, 1, 0, 0});  // hidden, centred
      if (c.formatVersion > 1280) must(out.WriteString("tip"));
      words({1280, 0, 0, 0, 0, 0, 0});  // no formulas
      words({0, 1280});                 // no border
      must(out.WriteObject(&section));
      words({100, 0, 90, 0, 1, c.boxVersion, 0});  // where it ends: further left
      return ErrorCode{};
    }));
    QMArchive archive(file, CArchive::load, &document());
    archive.MapObject(&details());
    std::unique_ptr<RDBoxObject> read;
    REQUIRE(archive.ReadObject(read).value == c.result);
    if (c.result) continue;
    // The box was stored from (700, 20) to (100, 90). Reading exchanges the two x values, so that
    // it begins on the left, and leaves the y values alone.
    CHECK((read->GetPosition() == Point{100, 20} && read->endPoint == Point{700, 90}));
    CHECK((read->extendToBottomOfSection && !read->closeAtPageBreak && !(*read->GetObjectFormat())->shown));
    CHECK((*read->GetObjectFormat())->toolTipText == c.toolTip);
  }
  // The boxes that were read are gone with each round, and neither they nor the refused ones may
  // remain listed in the section.
  CHECK(details().GetSpanningObjects().empty());
}
