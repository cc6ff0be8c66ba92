// New objects: how they are made, where they land, and what is told.
#include "report/commands/objects/commands_report.h"
#include "report/commands/objects/insert_commands.h"
#include "report/commands/objects/insert_text.h"
#include "report/definition/change.h"
#include "report/fields/special_fields.h"
#include "report/objects/blob_object.h"

namespace vr {

// Each command goes through the document and is undone before the next one, so every row starts
// from the same section and the undo list holds just its own name. The codes are compared in
// order: a section that grows does so before the object goes in, and the undo runs the other way
// round, first the object, then the height.
TEST_CASE("inserts tell what they change, and have their names in the menu") {
  CommandsReport report;
  RDSection& details = report.details();
  // The height decides which rows grow: inside ends at 200 and fits, while below ends at 400 and
  // does not.
  details.SetHeight(300);
  report.addField(report.field("Orders.Id"));
  auto copied = std::make_shared<COleDataSource>();
  must(details.GetObjects()[0]->CopyToDataSource(*copied, {}));
  const Rect inside{100, 0, 900, 200}, below{100, 200, 900, 400};
  // Builds a command without submitting it, as the table has to exist before the loop runs. The
  // type_identity argument carries the command's type, because a template argument of a lambda
  // can't simply be written in the call. Forwarding keeps details a reference to the section.
  const auto make = [&]<class Command>(std::type_identity<Command>, auto&&... arguments) {
    return std::make_unique<Command>(report.document(), std::forward<decltype(arguments)>(arguments)...);
  };
  struct {
    std::unique_ptr<QMCommand> command;
    const char* name;
    bool grows;
  } cases[] = {
      {make(std::type_identity<InsertObjectsCommand>(), copied, details, inside), "Insert Object", false},
      {make(std::type_identity<InsertTextObjectCommand>(), details, below, "Total"), "Insert Text Object",
       true},
      {make(std::type_identity<InsertLineCommand>(), details, Rect{0, 50, 900, 50},
            DrawingEndRequest{details, {900, 50}}),
       "Insert Line", false},
      {make(std::type_identity<InsertBoxCommand>(), details, below, DrawingEndRequest{details, {900, 400}}),
       "Insert Box", true},
  };
  // Not a const reference, since the command is moved out of its row; after the submit the row's
  // pointer is null.
  for (auto& one : cases) {
    INFO(std::string(one.name));
    report.changes.clear();
    must(report.document().SubmitCommand(std::move(one.command)));
    CHECK(report.undoNames() == Names{one.name});
    CHECK(report.changes ==
          (one.grows ? Codes{ChangeSectionHeight, ChangeObjectInserted} : Codes{ChangeObjectInserted}));
    // Cleared again, so that the second comparison sees the codes of the undo alone.
    report.changes.clear();
    must(report.document().Undo());
    CHECK(report.changes ==
          (one.grows ? Codes{ChangeObjectRemoved, ChangeSectionHeight} : Codes{ChangeObjectRemoved}));
  }
}

// The rectangle has a corner but no width or height, so the size comes from the picture: 600 by
// 300 from 40, 30 ends at 640, 330. The second half pastes data that holds plain text and no
// object, and expects an error that leaves no trace.
TEST_CASE("a picture gets the size that it wants, and what is no object is refused") {
  CommandsReport report;
  // The item needs its picture before the command gets it, because the command takes the item
  // over.
  OwnedOleItem item(new RDOleItem(report.document()));
  REQUIRE(item->CreateStaticFromDib(Design::picture()));
  must(report.submit<InsertObjectFromDataCommand>(std::move(item), report.details(), Rect{40, 30, 40, 30}));
  CHECK(report.first<RDOleObject>().GetContentRect() == Rect{40, 30, 640, 330});

  auto text = std::make_shared<COleDataSource>();
  text->CacheGlobalData(CF_TEXT, "no object");
  CHECK(report.submit<InsertObjectsCommand>(std::move(text), report.details(), Rect{}) ==
        error::notSupported);
  // One object and one undo name are those of the picture: the refused paste has added neither.
  CHECK(report.details().GetObjects().GetSize() == 1);
  CHECK(report.undoNames().size() == 1);
}

// The name comes from a group on Orders.Discount and is pasted where the group is on Orders.Id. It
// is tied to the group of the same level in the new report, so its number format must suit those
// values: no decimal places.
TEST_CASE("a pasted group name is formatted for the values of this report's group") {
  CommandsReport source, report;
  source.addGroup(source.field("Orders.Discount"));
  report.addGroup(report.field("Orders.Id"));  // whole numbers
  RDGroupNameFieldDefinition* name = nullptr;
  must(source.fields().GetGroupNameField(GroupOwner::Report, 0, name));
  auto copied = std::make_shared<COleDataSource>();
  must(source.addField(*name).CopyToDataSource(*copied, {}));
  must(report.submit<InsertObjectsCommand>(copied, report.details(), Rect{0, 0, 900, 200}));
  CHECK(report.first<RDFieldObject>().GetFieldFormat()->number->decimalPlaces == 0);

  // The same copied data serves a second paste, now into a report that has no group for the name
  // to belong to.
  CommandsReport ungrouped;
  // The saved report is compared as a whole, which also shows a field or setting left behind by
  // the failed paste, not just an object.
  const std::string before = ungrouped.save();
  CHECK(ungrouped.submit<InsertObjectsCommand>(copied, ungrouped.details(), Rect{0, 0, 900, 200}) ==
        error::groupNotFound);
  CHECK(ungrouped.save() == before);
}

// Fields of the same names, which say something else in each report.
struct TwoNames : CommandsReport {
  // A braced list is evaluated from left to right, so the parameter is made first and its object
  // is added first. That gives ?City the index 0 and @Net the index 1 in the details, which
  // copied() and the tests below count on.
  TwoNames(FieldType type, const char* text) {
    RDFieldDefinition* const shown[] = {&addParameter("City", type, {.prompt = text}),
                                        &addFormula("Net", text)};
    for (RDFieldDefinition* field : shown) addField(*field);
  }
  // Makes new data on each call, with the one object at this index in it. It holds the field as it
  // is at the time of the call; later changes to the report do not reach it.
  std::shared_ptr<const DataObject> copied(int32_t object) const {
    auto data = std::make_shared<COleDataSource>();
    must(details().GetObjects()[object]->CopyToClipboard(*data, {}));
    return data;
  }
  // Joins the names in the order of the section, with a space after each one, so the expected
  // strings end with a space too. It needs a field definition behind each object in the details.
  std::string shownNow() const {
    std::string names;
    for (const auto& object : details().GetObjects())
      names += object->GetFieldDefinition()->GetFormulaName() + " ";
    return names;
  }
};

// Both reports have a ?City and a @Net, but one City is a number and the other a string, and the
// formulas are 2 and 1. The pasted fields can't share the existing ones, so they come in as "City
// 2" and "Net 2" and leave the first two as they were.
TEST_CASE("what is pasted changes no other field, and all that came with it goes with an undo") {
  const TwoNames from(FieldType::Number, "2");
  TwoNames to(FieldType::String, "1");
  const std::string before = to.save();
  for (int32_t object : {0, 1})
    must(to.submit<InsertObjectsCommand>(from.copied(object), to.details(), Rect{2000, 0, 2900, 240}));
  CHECK(to.shownNow() == "?City @Net ?City 2 @Net 2 ");
  const std::string after = to.save();
  for (int32_t i = 0; i < 4; ++i)  // A pasted object has its name also in the file.
    CHECK(to.reread()->details().GetObjects()[i]->GetName() == to.details().GetObjects()[i]->GetName());
  // Each paste is one step in the history together with the field that it brought, so two undos
  // must lead back to the very same file.
  must(to.document().Undo());
  must(to.document().Undo());
  CHECK(to.save() == before);
  // Looks among the fields themselves: the formula has to go along with the object that showed it.
  CHECK(!to.fields().FindFormulaFieldByName("Net 2"));
  must(to.document().Redo());
  must(to.document().Redo());
  CHECK(to.save() == after);
}

// Here the names and types still match, so the pasted objects use the fields that are there and no
// "City 2" appears. The older prompt in the copied data must not replace the new one.
TEST_CASE("what is pasted into its own report shows the fields as they are now") {
  TwoNames report(FieldType::String, "1");
  // Both copies have to be taken before the two changes below, or they would hold nothing out of
  // date.
  const auto parameter = report.copied(0), formula = report.copied(1);
  static_cast<RDPromptingVarFieldDefinition&>(report.field("?City")).SetPrompt("New?");
  static_cast<RDFormulaFieldDefinition&>(report.field("@Net")).SetFormulaText("3");
  for (const auto& copy : {parameter, formula})
    must(report.submit<InsertObjectsCommand>(copy, report.details(), Rect{2000, 0, 2900, 240}));
  CHECK(report.shownNow() == "?City @Net ?City @Net ");
  CHECK(static_cast<RDPromptingVarFieldDefinition&>(report.field("?City")).settings().prompt == "New?");
}

// Of the natural width 960, the crop takes 480 away. The remaining 480 at twice its size is 960
// wide, and the height of 480 at one and a half is 720. The paste asks for exactly this size, so
// crop and scale must come out unchanged.
TEST_CASE("the copy of a cropped picture shows the same part of it") {
  CommandsReport report;
  auto& photo = static_cast<RDBlobFieldObject&>(report.details().AddObject(
      std::make_unique<RDBlobFieldObject>(&report.details(), &report.field("Orders.Photo"))));
  photo.SetNaturalSize({960, 480});
  photo.ComputeCropScale({.crop = {0, 0, 480, 0}, .scaleX = 2000, .scaleY = 1500});
  auto copied = std::make_shared<COleDataSource>();
  must(photo.CopyToDataSource(*copied, {}));
  must(report.submit<InsertObjectsCommand>(copied, report.details(), Rect{0, 800, 960, 1520}));
  // A cast to a reference throws if the pasted object is of another type, which fails the test
  // here instead of reading a wrong object.
  const auto& copy = dynamic_cast<const RDBlobFieldObject&>(*report.details().GetObjects()[1]);
  CHECK(copy.GetSize() == Size{960, 720});
  CHECK(copy.GetCropScale() == photo.GetCropScale());
  CHECK(copy.GetNaturalSize() == photo.GetNaturalSize());
}

// The asked rectangle is compared with the full one, border included. In the first row it reaches
// 500 past the width of the section and is cut back to that width; in the second it ends at 2000
// and stays. The font is underlined for the subreport shown on demand, with the same size in both.
TEST_CASE("a subreport's border begins where it was asked for and ends within the section") {
  CommandsReport report;
  RDReportDefinition& subreport = addSubreport(report.document());
  must(subreport.FinishLoading());
  const int32_t width = report.details().GetWidth();
  const struct {
    InsertSubreportCommand::Shown shown;
    int32_t right, outerRight;
    bool underlined;
  } cases[] = {
      {InsertSubreportCommand::Shown::InPlace, width + 500, width, false},
      {InsertSubreportCommand::Shown::OnDemand, 2000, 2000, true},
  };
  for (const auto& one : cases) {
    CAPTURE(one.right);
    // Puts a step into the history first. Without it, the empty undo list below would not show
    // that inserting a subreport clears what was there.
    must(report.submit<InsertTextObjectCommand>(report.details(), Rect{0, 0, 50, 50}));
    must(report.submit<InsertSubreportCommand>(report.details(), Rect{300, 100, one.right, 400},
                                               *subreport.GetDocument(), report.font()->GetKey(), one.shown));
    CHECK(report.undoNames().empty());
    auto& object = static_cast<RDSubreportObject&>(*report.definition().GetSubreportObjects().back());
    CHECK(object.GetFullRect().topLeft() == Point{300, 100});
    CHECK(object.GetFullRect().right == one.outerRight);
    CHECK(object.GetFont()->GetKey().underline == one.underlined);
    CHECK(object.GetFont()->GetKey().size == 240);
  }
}

TEST_CASE("texts are made for typing, with a text, as a heading, and from an editor") {
  CommandsReport report;
  const Rect rect{100, 0, 900, 200};
  // Looks up the newest object on each call, so it follows every insertion. The cast is unchecked
  // and relies on a text having been inserted last.
  const auto last = [&]() -> RDTextObject& {
    const auto& objects = report.details().GetObjects();
    return static_cast<RDTextObject&>(*objects[objects.GetSize() - 1]);
  };
  const auto fontOf = [&](NewObjectFontSlot slot) {
    return GetNewObjectFont(*report.definition().GetFontManager(), slot);
  };
  must(report.submit<InsertTextObjectCommand>(report.details(), rect));
  CHECK(last().GetText().empty());
  must(report.submit<InsertTextObjectCommand>(report.details(), rect, "Total"));
  CHECK(last().GetText() == "Total");
  CHECK(last().GetHorAlignment() == vrLeftAlign);  // This is the default.
  CHECK(last().GetFontAt(0) == fontOf(NewObjectFontSlot::Field));
  // With an alignment given, the text counts as a heading: it takes the font for headings of
  // fields instead of that for fields, while the text before it got the default alignment and the
  // font for fields.
  must(report.submit<InsertTextObjectCommand>(report.details(), rect, "Amount", vrRightAlign));
  CHECK(last().GetHorAlignment() == vrRightAlign);
  CHECK(last().GetFontAt(0) == fontOf(NewObjectFontSlot::FieldHeading));

  Ref<RDRichTextDocument> editor;
  must(RDRichTextDocument::Create(editor));
  must(editor->Insert("from the editor"));
  // Run by its own Do and not handed to the document, so the undo list stays at the three texts
  // submitted above.
  InsertTextObjectFromDataCommand command(report.document(), editor, report.details(), rect);
  CHECK_FALSE(command.BlocksUndo());
  must(command.Do());
  CHECK(last().GetText() == "from the editor");
  CHECK(last().MayGrow());
  CHECK(report.undoNames().size() == 3);  // It never enters the history.
}

// The limit of 0xFFFF is 65535 objects. The loop fills in 65534, one insertion takes the last
// place and the next is refused.
TEST_CASE("a section takes as many objects as can be saved") {
  constexpr int32_t kMost = 0xFFFF;
  CommandsReport report;
  RDSection& details = report.details();
  const DrawingSpan span{&details, {0, 0}, &details, {90, 0}};
  for (int32_t i = 1; i < kMost; ++i) report.add(std::make_unique<RDLineObject>(span, DrawingPen{}));
  // Kept to see that the undo takes the new object away from the end and leaves the beginning of
  // the list alone.
  const RDReportObject* first = details.GetObjects()[0];
  const auto insert = [&] {
    return report.submit<InsertTextObjectCommand>(details, Rect{0, 0, 900, 200}, "Total");
  };
  must(insert());
  CHECK(insert() == error::insertedObjectNotPlaced);
  // One undo must bring the count to 65534. Had the refused command been put into the history,
  // this undo would be spent on it and 65535 objects would remain.
  must(report.document().Undo());
  CHECK(details.GetObjects().GetSize() == kMost - 1);
  CHECK(details.GetObjects()[0] == first);
}

}  // namespace vr
