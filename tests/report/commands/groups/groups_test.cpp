// Groups and their summaries; random edits test that undo takes them back.
#include <set>

#include "report/bands/areas.h"
#include "report/commands/command_groups.h"
#include "report/commands/fields/formula_commands.h"
#include "report/commands/formats/new_field_object.h"
#include "report/commands/groups/change_summary.h"
#include "report/commands/groups/insert_summary.h"
#include "report/commands/objects/commands_report.h"
#include "report/definition/sort_field.h"
#include "report/fields/special_fields.h"
#include "report/fields/summary_field.h"
#include "report/objects/guideline.h"
#include "report/text/field_element.h"
#include "report/text/text_object.h"
#include "support/cross_tab.h"
#include "support/edits/edited_report.h"
#include "support/formula_total.h"
#include "support/page_words.h"
#include "text_ids.h"

namespace vr {
namespace {

// Walks the groups from the outermost, number 0, until there is no pair for a number. A space
// follows each name, the last one too, so two groups give "Country Name ".
std::string conditions(const Design& report) {
  std::string all;
  for (uint16_t n = 0; const RDGroupAreaPair* group = report.definition().GetGroupAreaPair(n); ++n)
    all += group->GetGroupOptions().GetConditionField()->GetName() + " ";
  return all;
}

// The cast to a reference throws std::bad_cast if the object shows another kind of field, so a
// test stops there instead of reading a wrong type.
const RDSummaryFieldDefinition& shownSummary(const RDReportObject& object) {
  return dynamic_cast<const RDSummaryFieldDefinition&>(*object.GetFieldDefinition());
}

// The choice of summary is left at its default, which is a sum. Tests that want another operation
// set choice.operation on the result.
NewSummary sumOfAmount(const Design& report) {
  return {.field = report.field("Orders.Amount"), .font = report.font()->GetKey(), .rect = {0, 0, 1500, 220}};
}

}  // namespace

TEST_CASE("commands on groups and summaries have names for Undo, and tell what they change") {
  CommandsReport report;
  for (const char* field : {"Customers.Country", "Customers.Name"}) report.addGroup(report.field(field));
  const auto group = [&](uint16_t n) {
    return report.definition().GetGroupAreaPair(n);
  };
  // The last argument is the level: 0 stands for the whole report and 1 for the outermost group.
  // The sum therefore lands in the footer of the Country group, where the next line finds it.
  must(report.submit<InsertSummaryCommand>(textId::insertSummaryCaption, sumOfAmount(report), uint16_t(1)));
  const RDReportObject& sum = *report.section(AreaKind::Group, false).GetObjects()[0];

  // Summaries and group names are told too, as they come and go.
  const auto told = [&] {
    // Taking the list leaves an empty one behind, so that a later call returns only what was told
    // since. The undo in check depends on this to be seen apart from the command.
    Codes codes = std::exchange(report.changes, {});
    // Fields that come into use or go out of it are told as well. They are dropped here so that
    // the expected lists hold only groups, sections and objects.
    std::erase_if(codes, [](int32_t code) { return code == ChangeFieldUsed || code == ChangeFieldUnused; });
    return codes;
  };
  // The command has already run when check begins, because its result is an argument. The changes
  // are read before the undo and again after it, and the undo leaves the report with the same two
  // groups and one sum for the next case.
  const auto check = [&](ErrorCode result, const std::string& name, const Codes& done, const Codes& undone) {
    CAPTURE(name);
    CHECK(result == 0);
    CHECK(report.undoNames().front() == name);
    CHECK(told() == done);
    must(report.document().Undo());
    CHECK(told() == undone);
  };
  const Codes groups{ChangeGroups};
  const RDGroupOptions byId(&report.field("Orders.Id"));
  // Inserting tells the general change alone. Undoing first tells that two sections and the group
  // are gone, in this order, and then the general change.
  check(report.submit<InsertGroupCommand>(NewGroup{byId}), "Insert Group", groups,
        {ChangeSectionRemoved, ChangeSectionRemoved, ChangeGroupRemoved, ChangeGroups});
  check(report.submit<ReorderGroupCommand>(std::vector{group(1), group(0)}), "Reorder Group", groups, groups);
  check(report.submit<ChangeGroupCommand>(*group(0), ChangeGroupCommand::Change{byId}), "Change Group",
        groups, groups);
  check(report.submit<ChangeSummaryCommand>(sum, SummaryChoice{.operation = vrSTAverage}), "Change Summary",
        groups, groups);
  // The same command as for the sum above, but with level 0 and another caption. The caption is
  // what Undo shows as the name.
  check(
      report.submit<InsertSummaryCommand>(textId::insertGrandTotalCaption, sumOfAmount(report), uint16_t(0)),
      "Insert Grand Total", {ChangeObjectInserted}, {ChangeObjectRemoved});
}

TEST_CASE("the name of a group shows what its period has, unless somebody has chosen another format") {
  CommandsReport report;
  const auto use = [&](DatePeriod period) {
    return RDGroupOptions(&report.field("Orders.Date"), int32_t(period));
  };
  const RDGroupOptions months = use(DatePeriod::Month);
  must(report.submit<InsertGroupCommand>(NewGroup{months, true, false, true}));
  const RDGroupAreaPair& group = *report.definition().GetGroupAreaPair(0);
  auto& name = dynamic_cast<RDFieldObject&>(*group.GetHeaderArea().GetFirstSection()->GetObjects()[0]);
  // Looks only at the day and the month of the date format. A group by years shows neither, so it
  // gives an empty string.
  const auto shown = [&] {
    const RDDateFieldFormatInstance& date = *name.GetFieldFormat()->date;
    return std::string(date.dayType == vrNoDay ? "" : "day ") + (date.monthType == vrNoMonth ? "" : "month ");
  };
  CHECK(shown() == "month ");
  // The expected texts follow the period: a year needs no month and no day, a week needs both. The
  // undo after the change to weeks has to bring back the format for years, not only the group's
  // options.
  const RDGroupOptions years = use(DatePeriod::Year), weeks = use(DatePeriod::Week);
  must(report.submit<ChangeGroupCommand>(group, ChangeGroupCommand::Change{years}));
  CHECK(shown() == "");
  must(report.submit<ChangeGroupCommand>(group, ChangeGroupCommand::Change{weeks}));
  CHECK(shown() == "day month ");
  must(report.document().Undo());
  CHECK(shown() == "");
  // The format is a copy, so it must be set on the object again to count. With the year's form
  // chosen by hand, the change to weeks leaves the format alone: the text stays empty where the
  // same change gave "day month " before.
  RDFieldFormat format = *name.GetFieldFormat();
  format.date.edit().yearType = vrShortYear;
  must(name.SetFieldFormat(format));
  must(report.submit<ChangeGroupCommand>(group, ChangeGroupCommand::Change{weeks}));
  CHECK(shown() == "");

  // A date shows nothing of the time that the former field had.
  const RDGroupOptions moments(&report.field("Orders.Stamp"));
  // The group goes to a field with date and time and then back to months of a plain date. The
  // month shows again at the end, so the format chosen by hand above does not outlast the change
  // to another type of field.
  for (const RDGroupOptions& next : {moments, months})
    must(report.submit<ChangeGroupCommand>(group, ChangeGroupCommand::Change{next}));
  CHECK(shown() == "month ");
}

TEST_CASE("the order of a faulty formula's groups compiles together with the formula") {
  CommandsReport report;
  // The text refers to a formula None that the report does not have, so Place cannot compile, and
  // neither can the order formula of a group on it.
  RDFormulaFieldDefinition& place = report.addFormula("Place", "{@None}");
  report.addGroup(place);
  const RDFormulaFieldDefinition& order =
      *report.definition().GetGroupAreaPair(0)->GetGroupOptions().GetSpecifiedOrderFormula();
  CHECK_FALSE(order.IsCompiled());
  // Only Place is edited. The order formula is reached through the reference taken before, which
  // shows that the command compiles the formulas that depend on the edited one, too.
  must(report.submit<EditFormulaCommand>(place, FormulaText{"{Customers.Country}"}));
  CHECK(order.IsCompiled());
}

TEST_CASE("a new group is the innermost, and shows its name on the first guideline") {
  CommandsReport report;
  report.addGroup(report.field("Customers.Country"));
  report.addGroup(report.field("Customers.Name"));
  const RDGroupOptions options(&report.field("Orders.Id"));
  // Two groups exist already, so the new one gets number 2, counted from the outside. The lines
  // below look for its options and its header under that number.
  must(report.submit<InsertGroupCommand>(NewGroup{options, true, false, true}));
  CHECK(conditions(report) == "Country Name Id ");
  CHECK(report.definition().GetGroupAreaPair(2)->repeatGroupHeader);
  RDSection& header = report.section(AreaKind::Group, true, 2);
  REQUIRE(header.GetObjects().GetSize() == 1);
  RDReportObject& name = *header.GetObjects()[0];
  CHECK(name.GetFieldDefinition()->IsGroupNameField());
  CHECK(name.GetSize() == sizeOfNewField(report.definition(), *name.GetFieldDefinition()));
  // In a section without free placement the name stands on the guideline with its baseline, not
  // with its top. Its top plus the distance to the baseline has to give the guideline's position.
  if (!header.GetSectionOptions()->freeFormPlacement)
    CHECK(name.GetPosition().y + *name.GetBaseline() == header.GetFirstGuideline()->GetPosition());
  must(report.document().Undo());
  CHECK(conditions(report) == "Country Name ");
  // The helper that added the first two groups leaves nothing to undo, so after one undo the list
  // is empty although both groups are still there.
  CHECK(report.undoNames().empty());
}

TEST_CASE("the name of a new group on numbers has room for the text that a formula makes") {
  CommandsReport report;
  RDGroupOptions options(&report.field("Orders.Id"));
  options.SetGroupNameFormula(
      &report.addFormula("Named", "'Order ' + ToText({Orders.Id}, 0) + ' of this year'"));
  // The formula and the choice of it as the source are two separate settings, and the options
  // carry both.
  options.groupNameSource = RDGroupOptions::kNameFromFormula;
  must(report.submit<InsertGroupCommand>(NewGroup{options, true, false, true}));
  RDReportObject& name = *report.section(AreaKind::Group, true).GetObjects()[0];
  // The size for a new field follows from the field alone. The text of the formula puts words
  // around the number, so the name must come out wider than that.
  CHECK(name.GetWidth() > sizeOfNewField(report.definition(), *name.GetFieldDefinition()).cx);
}

TEST_CASE("the records of the last run keep nothing in a stored report whose group is undone") {
  // Each entry changes the options before the group is inserted. The first leaves them as they
  // are, the others add something that the group refers to: a formula for its name, or named
  // ranges with conditions.
  const std::pair<std::string, std::function<void(EditedReport&, RDGroupOptions&)>> kGroups[] = {
      {"plain",
       [](auto&, auto&) {
       }},
      {"called by a formula",
       [](auto& report, auto& options) {
         // This formula is added outside the command and after the first stored copy was made. The
         // stored report must still equal that copy after the undo, so an anonymous formula that
         // no group uses any more must leave no trace in it.
         options.SetGroupNameFormula(&report.addFormula("GroupNameFormula", "'No ' + ToText({Orders.Id}, 0)",
                                                        {FLFormulaKind::AnonymousTyped}));
         options.groupNameSource = RDGroupOptions::kNameFromFormula;
       }},
      {"named groups",
       [](auto&, auto& options) {
         options.SetSortDirection(vrSpecifiedOrder);
         const RDValueRangeList named{.ranges = {{"The first", "{Orders.Id} < 2"}}};
         options.SetSpecifiedGroups(&named);
       }},
  };
  for (const auto& [name, change] : kGroups) {
    CAPTURE(name);
    EditedReport report(EditedKind::New);
    const std::string before = report.stored();
    {
      // The inner block ends the life of the options before the report is run and undone, so they
      // no longer hold on to the formula or the ranges when the stored reports are compared.
      RDGroupOptions options(&report.field("Orders.Id"));
      change(report, options);
      must(report.document().SubmitCommand(
          std::make_unique<InsertGroupCommand>(report.document(), NewGroup{options, true, false, true})));
    }
    PageWords preview;  // It keeps the records.
    // The report is stored before it runs, as the two variables are set from left to right. The
    // comparison after Redo therefore also shows that the run itself has added nothing to the
    // stored report.
    const std::string after = report.stored(), pages = preview.ofReport(report.document());
    CHECK(pages != "");
    must(report.document().Undo());
    // The inner parentheses make this a plain bool for the test framework, so a failure does not
    // print two whole reports.
    CHECK((report.stored() == before));
    must(report.document().Redo());
    CHECK((report.stored() == after));
    // The same preview is used as before the undo, so records kept from the first run are still
    // there when the group comes back, and the pages must come out the same.
    CHECK(preview.ofReport(report.document()) == pages);
  }
}

TEST_CASE("the name of a new group on numbers has room for the names of its named groups") {
  CommandsReport report;
  RDGroupOptions options(&report.field("Orders.Id"));
  options.SetSortDirection(vrSpecifiedOrder);
  const RDValueRangeList named{.ranges = {{"Orders of the first hundred customers", "{Orders.Id} < 100"}}};
  options.SetSpecifiedGroups(&named);
  must(report.submit<InsertGroupCommand>(NewGroup{options, true, false, true}));
  const RDReportObject& name = *report.section(AreaKind::Group, true).GetObjects()[0];
  // Orders.Id is a number, but what the header prints is the name of a range. The width is
  // measured in the object's own font and has to hold that whole text.
  CHECK(name.GetWidth() >= name.GetFont()->GetAdvances().width(named.ranges[0].name));
}

TEST_CASE("a group's name gets the room that it needs after a change, unless somebody has set its width") {
  CommandsReport report;
  const RDGroupOptions byId(&report.field("Orders.Id")), byName(&report.field("Customers.Name"));
  must(report.submit<InsertGroupCommand>(NewGroup{byId, false, false, true}));
  RDReportObject& name = *report.section(AreaKind::Group, true).GetObjects()[0];
  const int32_t widthOfId = name.GetWidth();
  // Changes the one group and returns the width of its name afterwards. The object is the same
  // throughout, so the reference taken after the insertion stays good over changes and undos.
  const auto change = [&](const RDGroupOptions& options) {
    must(report.submit<ChangeGroupCommand>(*report.definition().GetGroupAreaPair(0),
                                           ChangeGroupCommand::Change{options}));
    return name.GetWidth();
  };
  const int32_t widthOfName = change(byName);
  CHECK(widthOfName == sizeOfNewField(report.definition(), *name.GetFieldDefinition()).cx);
  CHECK(widthOfName > widthOfId);
  // The width also shrinks again, to exactly what the insertion gave. The two undos below pass
  // through the same widths backwards: first that of the name, then that of the number.
  CHECK(change(byId) == widthOfId);
  must(report.document().Undo());
  CHECK(name.GetWidth() == widthOfName);
  must(report.document().Undo());
  CHECK(name.GetWidth() == widthOfId);

  // After both undos the group is on Orders.Id again and the width is the one it got by itself. A
  // rectangle 100 wider differs from that and so counts as set by somebody: the change to
  // Customers.Name must leave it, although the name would otherwise get widthOfName.
  name.SetRect({0, 0, widthOfId + 100, 220});
  CHECK(change(byName) == widthOfId + 100);
}

TEST_CASE("a group's name in a larger font keeps its room when the group changes to shorter values") {
  CommandsReport report;
  const RDGroupOptions byName(&report.field("Customers.Name")), byId(&report.field("Orders.Id"));
  must(report.submit<InsertGroupCommand>(NewGroup{byName, false, false, true}));
  auto& name = static_cast<RDFieldObject&>(*report.section(AreaKind::Group, true).GetObjects()[0]);
  // Measured before the font grows. In the test above the same change from Customers.Name to
  // Orders.Id makes the name narrower; with the larger font it has to keep this width.
  const int32_t width = name.GetWidth();
  must(name.SetFontColour(
      RDFontColour(report.definition().GetFontManager()->GetFont({.face = "Arial", .size = 480}))));
  must(report.submit<ChangeGroupCommand>(*report.definition().GetGroupAreaPair(0),
                                         ChangeGroupCommand::Change{byId}));
  CHECK(name.GetWidth() == width);
}

TEST_CASE("groups change places") {
  CommandsReport report;
  std::vector<RDGroupAreaPair*> groups;
  for (const char* field : {"Customers.Country", "Customers.Name", "Orders.Id"})
    groups.push_back(&report.addGroup(report.field(field)));
  // The list gives the new order from the outside to the inside: the third group comes first, then
  // the former first and second.
  const std::vector<RDGroupAreaPair*> order{groups[2], groups[0], groups[1]};
  must(report.submit<ReorderGroupCommand>(order));
  CHECK(conditions(report) == "Id Country Name ");
  must(report.document().Undo());
  CHECK(conditions(report) == "Country Name Id ");
  // Two of the three groups are not a complete order, so the command refuses the list.
  CHECK(report.submit<ReorderGroupCommand>(std::span(order).first(2)) == error::notSupported);
}

TEST_CASE(
    "a box from one group's header to the next ends where it begins once the groups have changed places") {
  CommandsReport report;
  std::vector<RDGroupAreaPair*> groups;
  for (const char* field : {"Customers.Country", "Customers.Name"})
    groups.push_back(&report.addGroup(report.field(field)));
  RDSection &outer = report.section(AreaKind::Group, true, 0),
            &inner = report.section(AreaKind::Group, true, 1);
  // The box starts 50 below the top of one section and ends 100 below the top of the other. The
  // section owns the object, and the returned reference serves to look at it after the groups have
  // moved.
  const auto addBox = [](RDSection& from, RDSection& to) -> const RDDrawingObject& {
    return static_cast<const RDDrawingObject&>(from.AddObject(std::make_unique<RDBoxObject>(
        DrawingSpan{&from, {0, 50}, &to, {900, 100}}, DrawingPen{}, kNoColour)));
  };
  const RDDrawingObject &box = addBox(outer, inner), &around = addBox(outer, report.details());
  // The inner header now comes before the outer one, so the first box would end above its start.
  // It ends at the bottom of its own first section instead. The second box ends in the details,
  // which still follow both headers, and stays as it is.
  must(report.submit<ReorderGroupCommand>(std::vector{groups[1], groups[0]}));
  CHECK(box.GetEndSection() == &outer);
  CHECK(box.endPoint.y == outer.GetHeight());
  CHECK(around.GetEndSection() == &report.details());
  must(report.document().Undo());
  // Undo has to restore the section and the height within it together: 100 belongs to the inner
  // header, while the outer one had its full height as the end.
  CHECK(box.GetEndSection() == &inner);
  CHECK(box.endPoint.y == 100);
}

TEST_CASE("a formula means the outermost group of its field, in whatever order groups are") {
  CommandsReport report;
  std::vector<RDGroupAreaPair*> groups;
  for (const char* field : {"Orders.Id", "Customers.Name", "Customers.Name"})
    groups.push_back(&report.addGroup(report.field(field)));
  const FieldReference formula(nullptr, &report.addFormula("Total", "Sum({Orders.Amount}, {Customers.Name})"),
                               CountedAs::Use);
  // Levels count from 1 at the outside. With Id, Name, Name the outermost group on the name has
  // level 2; reversed to Name, Name, Id it has level 1. The formula's text stays the same, only
  // the group that it means changes.
  CHECK(levelOfTotal(formula) == 2);
  must(report.submit<ReorderGroupCommand>(std::vector{groups[2], groups[1], groups[0]}));
  CHECK(levelOfTotal(formula) == 1);
  must(report.document().Undo());
  CHECK(levelOfTotal(formula) == 2);
}

TEST_CASE("a percentage follows the outermost group of its field too") {
  CommandsReport report;
  std::vector<RDGroupAreaPair*> groups;
  for (const char* field : {"Customers.Name", "Orders.Id", "Customers.Name"})
    groups.push_back(&report.addGroup(report.field(field)));
  auto& share = report.addFormula("Share", "PercentOfSum({Orders.Amount}, {Orders.Id}, {Customers.Name})");
  const FieldReference used(nullptr, &share, CountedAs::Use);
  // The first field that the formula refers to is the percentage, and its secondary field is the
  // sum that counts as the whole. The pair of that sum is the group in question. It is looked up
  // anew on each call, because a new order can give the formula other summaries.
  const auto whole = [&] {
    auto& percentage = dynamic_cast<const RDSummaryFieldDefinition&>(*share.GetReferencedFields().at(0));
    return dynamic_cast<const RDSummaryFieldDefinition&>(*percentage.GetSecondarySummarizedField())
        .GetAreaPair();
  };
  CHECK(whole() == groups[0]);
  // The order becomes Name, Id, Name with the two Name groups swapped, so the whole moves to
  // groups[2], which is now outermost.
  must(report.submit<ReorderGroupCommand>(std::vector{groups[2], groups[1], groups[0]}));
  CHECK(whole() == groups[2]);
  // Now Id is outermost and both Name groups lie inside it, so no group on the name is wide enough
  // to be the whole.
  must(report.submit<ReorderGroupCommand>(std::vector{groups[1], groups[2], groups[0]}));
  CHECK(!share.IsCompiled());  // The whole would be a part of its part.
}

TEST_CASE("a shown percentage of a group that comes to lie inside becomes one of the next wider group") {
  CommandsReport report;
  std::vector<RDGroupAreaPair*> groups;
  for (const char* field : {"Customers.Country", "Customers.Name", "Orders.Id"})
    groups.push_back(&report.addGroup(report.field(field)));
  // The field manager hands the summary back through its last argument. The operands may
  // themselves be summaries, which is how the percentage below is built from two sums.
  const auto sumOf = [&](RDAreaPair* pair, const SummaryOperands& operands) {
    RDSummaryFieldDefinition* sum = nullptr;
    must(report.definition().GetFieldManager().GetGroupSummaryField(pair, operands, sum));
    return sum;
  };
  const SummaryOperands amount{&report.field("Orders.Amount"), vrSTSum};
  // The sum of a single order as a percentage of the sum of its customer: the part belongs to
  // groups[2] and the whole to groups[1], which lies around it.
  RDSummaryFieldDefinition& share =
      *sumOf(groups[2], {sumOf(groups[2], amount), vrSTDPercentage, sumOf(groups[1], amount)});
  RDFieldObject& object = report.addField(share);
  RDSection& details = report.details();
  auto& text = static_cast<RDTextObject&>(
      details.AddObject(RDTextObject::CreateWithText(&details, "of all: ", report.font())));
  // The percentage is used in three places: by a field object, inside a text and as a sort field
  // of the groups. A new order that replaces the summary has to reach them together.
  text.GetParagraphs()[0]->AddElement(makeRef<RDFieldElement>(share, report.font()));
  const RDSortField byShare(&share);
  report.definition().SetGroupSortFields(std::array{&byShare});
  // Checks on each call that the text and the sort field use the same definition as the object,
  // then returns its reference to show which group is the whole.
  const auto shown = [&] {
    const std::string reference = object.GetFieldDefinition()->GetFormulaReference();
    CHECK(text.GetFieldElement(0)->GetFieldDefinition() == object.GetFieldDefinition());
    CHECK(report.definition().GetGroupSortField(0)->GetField() == object.GetFieldDefinition());
    return reference;
  };
  const std::string ofName = "PercentOfSum ({Orders.Amount}, {Orders.Id}, {Customers.Name})";
  CHECK(shown() == ofName);
  // Name, Country, Id: the customer's group still lies around that of the order, so the percentage
  // stays as it was.
  must(report.submit<ReorderGroupCommand>(std::vector{groups[1], groups[0], groups[2]}));
  CHECK(shown() == ofName);
  // Country, Id, Name: the former whole now lies inside its part. The next wider group around Id
  // is Country, which takes its place.
  must(report.submit<ReorderGroupCommand>(std::vector{groups[0], groups[2], groups[1]}));
  CHECK(shown() == "PercentOfSum ({Orders.Amount}, {Orders.Id}, {Customers.Country})");
  must(report.document().Undo());
  CHECK(shown() == ofName);
  must(report.document().Redo());
  // Id, Country, Name: no group lies around Id any more, so the whole report becomes the whole and
  // the reference loses its third argument.
  must(report.submit<ReorderGroupCommand>(std::vector{groups[2], groups[0], groups[1]}));
  CHECK(shown() == "PercentOfSum ({Orders.Amount}, {Orders.Id})");
}

TEST_CASE("a group's name goes with it, wherever it stands") {
  CommandsReport report;
  for (const char* field : {"Customers.Country", "Customers.Name"}) report.addGroup(report.field(field));
  // The names of both groups go into the details, outside the headers of their groups. Deleting
  // the first group must find its name there, and must leave the name of the other one.
  for (uint16_t number : {0, 1})
    report.addField(*report.definition().GetGroupAreaPair(number)->GetGroupOptions().GetGroupNameField());
  must(report.submit<DeleteGroupCommand>(*report.definition().GetGroupAreaPair(0)));
  const auto& left = report.details().GetObjects();
  REQUIRE(left.GetSize() == 1);
  CHECK(left[0]->GetFieldDefinition()->GetFormulaReference() == "GroupName ({Customers.Name})");
}

TEST_CASE("a deleted group comes back only when a larger command fails") {
  // A step that fails whenever it is done, so that the steps before it have to be taken back.
  struct Refusal : ReportCommand {
    using ReportCommand::ReportCommand;
    ErrorCode Do() override { return QMSetError(error::notSupported); }
  };
  EditedReport report(EditedKind::New);
  const RDGroupAreaPair& outer = report.addGroup(report.field("Customers.Country"));
  report.addGroup(report.field("Customers.Name"));
  const NewSummary sum = sumOfAmount(report);
  must(report.document().SubmitCommand(std::make_unique<InsertSummaryCommand>(
      report.document(), textId::insertSubtotalCaption, sum, uint16_t(1))));
  // Taken with both groups and the subtotal in place, so the comparison below also covers what
  // stood in the deleted group.
  const std::string before = report.stored();

  auto larger = std::make_unique<QMStepwiseGroupCommand>(report.document());
  // The order matters: the group is already deleted when the second step refuses, and the failure
  // of the whole has to bring it back.
  larger->Add(std::make_unique<DeleteGroupCommand>(report.document(), outer));
  larger->Add(std::make_unique<Refusal>(report.document()));
  CHECK(report.document().SubmitCommand(std::move(larger)) == error::notSupported);
  CHECK((report.stored() == before));
  std::string name;
  CHECK(!report.document().GetUndoName(name));

  // The group is asked for again, since the first reference was taken before the deletion and the
  // restored group need not be the same object.
  const RDGroupAreaPair& restored = *report.definition().GetGroupAreaPair(0);
  must(report.document().SubmitCommand(std::make_unique<DeleteGroupCommand>(report.document(), restored)));
  CHECK(conditions(report) == "Name ");
}

TEST_CASE("a summary finds its group or makes it") {
  CommandsReport report;
  const RDGroupOptions options(&report.field("Customers.Country"));
  const NewSummary sum = sumOfAmount(report);
  // Both rounds expect one group and one object. The first round makes the group, the second finds
  // it and adds no object, yet each is a step of its own in the undo list.
  for (int32_t count : {1, 1}) {  // A second one would be the same.
    must(report.submit<InsertSummaryCommand>(textId::insertSubtotalCaption, sum, NewGroup{options}, false));
    CHECK(report.definition().GetNumberOfGroups() == 1);
    CHECK(report.section(AreaKind::Group, false).GetObjects().GetSize() == count);
  }
  CHECK(report.undoNames() == Names{"Insert Subtotal", "Insert Subtotal"});
  must(report.document().Undo());
  must(report.document().Undo());
  CHECK(report.definition().GetNumberOfGroups() == 0);
}

TEST_CASE("a hidden footer shows when it gets a summary") {
  CommandsReport report;
  RDSection& footer = report.reportFooter();
  // Set directly on the section and not by a command, so the one undo below concerns only the
  // insertion, which must hide the footer again.
  footer.GetDesignOptions().edit().suppress = true;
  must(
      report.submit<InsertSummaryCommand>(textId::insertGrandTotalCaption, sumOfAmount(report), uint16_t(0)));
  CHECK(!footer.GetSectionOptions()->suppress);
  must(report.document().Undo());
  CHECK(footer.GetSectionOptions()->suppress);
}

TEST_CASE("which summaries can be had") {
  CommandsReport report;
  report.addGroup(report.field("Customers.Country"));
  const RDFieldDefinition* second = &report.field("Orders.Id");
  // Level 0 is the whole report and level 1 the one group. A percentage names the level of its
  // whole, which must be wider than its own: for a summary at level 1 that leaves only 0. A
  // correlation needs its second field.
  const struct {
    const char* field;
    SummaryChoice choice;
    uint16_t level;
    ErrorCode answer;
  } kCases[] = {
      {"Orders.Amount", {.operation = vrSTDNthLargest, .parameter = 2}, 1, 0},
      {"Orders.Amount", {.operation = vrSTDCorrelation, .second = second}, 1, 0},
      {"Orders.Amount", {.operation = vrSTDCorrelation}, 1, error::notSupported},
      {"Orders.Amount", {.percentageOf = uint16_t(0)}, 1, 0},
      {"Orders.Amount", {.percentageOf = uint16_t(1)}, 1, error::notSupported},  // no wider group
      {"Customers.Name", {.operation = vrSTMaximum}, 0, 0},
      {"Customers.Name", {}, 0, error::notSupported},  // a sum of texts
      {"Orders.Amount", {}, 2, error::notSupported},   // There is one group.
  };
  // Accepted summaries stay in the report while the later cases run. None of them adds a group,
  // because a level only refers to one, so level 2 is still refused at the end.
  for (const auto& one : kCases) {
    CAPTURE(&one - kCases);
    const NewSummary summary{report.field(one.field), one.choice, report.font()->GetKey(), {0, 0, 900, 200}};
    CHECK(report.submit<InsertSummaryCommand>(textId::insertSummaryCaption, summary, one.level) ==
          one.answer);
  }
}

TEST_CASE("a sum becomes a percentage, and a sum again") {
  CommandsReport report;
  report.addGroup(report.field("Customers.Country"));
  must(report.submit<InsertSummaryCommand>(textId::insertSubtotalCaption, sumOfAmount(report), uint16_t(1)));
  auto& object = dynamic_cast<RDFieldObject&>(*report.section(AreaKind::Group, false).GetObjects()[0]);
  object.SetToolTipText("In euros");
  RDFieldFormat format = *object.GetFieldFormat();
  // The condition is written on CurrentFieldValue, so it is made for the field that the object
  // shows at this moment, which the next command replaces.
  format.number.SetFormula(
      NumericAttribute::DisplayReverseSign,
      report.conditional(kFlagAttribute, "CurrentFieldValue > 10", object.GetFieldDefinition()));
  must(object.SetFieldFormat(format));
  must(report.submit<ChangeSummaryCommand>(object, SummaryChoice{.percentageOf = uint16_t(0)}));
  CHECK(report.changes.back() == ChangeGroups);
  CHECK(shownSummary(object).IsPercentage());
  // The object remains, but its format is made to suit the percentage: the percent sign stands in
  // place of the currency symbol, and the tooltip is gone.
  CHECK(object.GetFieldFormat()->number->currencySymbol == "%");
  CHECK((*object.GetObjectFormat())->toolTipText.empty());

  must(report.submit<ChangeSummaryCommand>(object, SummaryChoice{.operation = vrSTAverage}));
  CHECK(shownSummary(object).GetSummaryOperation() == vrSTAverage);
  CHECK(object.GetFieldFormat()->number->currencySymbol != "%");
  must(report.document().Undo());
  CHECK(object.GetFieldFormat()->number->currencySymbol == "%");
  // The second undo goes back past the percentage. Apart from the sum it must return what that
  // change had dropped, such as the tooltip, and the conditional formula with it.
  must(report.document().Undo());
  CHECK(shownSummary(object).GetSummaryOperation() == vrSTSum);
  CHECK((*object.GetObjectFormat())->toolTipText == "In euros");
  CHECK(!object.GetFieldFormat()->number.GetFormula(NumericAttribute::DisplayReverseSign)->Compile());
}

TEST_CASE("a sum that becomes a count shows no decimals") {
  CommandsReport report;
  must(
      report.submit<InsertSummaryCommand>(textId::insertGrandTotalCaption, sumOfAmount(report), uint16_t(0)));
  const auto& object = dynamic_cast<RDFieldObject&>(*report.section(AreaKind::Report, false).GetObjects()[0]);
  must(report.submit<ChangeSummaryCommand>(object, SummaryChoice{.operation = vrSTCount}));
  // A count is a whole number, so the two decimals of the amount go, and undo returns them.
  CHECK(object.GetFieldFormat()->number->decimalPlaces == 0);
  must(report.document().Undo());
  CHECK(object.GetFieldFormat()->number->decimalPlaces == 2);
}

TEST_CASE("a count that becomes a sum takes the room that its digits need, up to the next object") {
  // 0 means no neighbour; otherwise a text fills the footer from 0 to 1500, at the left of the
  // count that stands from 2000 to 2400.
  for (const int32_t neighbour : {0, 1500}) {
    CommandsReport report;
    NewSummary count = sumOfAmount(report);
    count.choice.operation = vrSTCount;
    count.rect = {2000, 0, 2400, 220};
    must(report.submit<InsertSummaryCommand>(textId::insertGrandTotalCaption, count, uint16_t(0)));
    RDSection& footer = report.section(AreaKind::Report, false);
    const RDReportObject& object = *footer.GetObjects()[0];
    const Rect before = object.GetContentRect();
    if (neighbour)
      footer.AddObject(RDTextObject::CreateWithText(&footer, "Sum", report.font()))
          .SetRect({0, 0, neighbour, 220});
    must(report.submit<ChangeSummaryCommand>(object, SummaryChoice{.operation = vrSTSum}));
    // A text of eights stands for the widest amount that the object has to hold.
    const int32_t digits = report.font()->GetAdvances().width("$8,888,888,888.88");
    CHECK(object.GetWidth() >= digits);
    CHECK(object.GetPosition().x >= neighbour);
    // The object grows to the left and keeps its right edge at 2400 when nothing is in the way.
    // With the neighbour it can have only 2400 - 1500 = 900 on that side; the digits need more, so
    // the right edge has to move.
    CHECK((object.GetContentRect().right == before.right) == (neighbour == 0));
    must(report.document().Undo());
    CHECK(object.GetContentRect() == before);
  }
}

TEST_CASE("a count that becomes the last date and time takes the room at its right") {
  CommandsReport report;
  const NewSummary count{
      report.field("Orders.Stamp"), {.operation = vrSTCount}, report.font()->GetKey(), {2000, 0, 2400, 220}};
  must(report.submit<InsertSummaryCommand>(textId::insertGrandTotalCaption, count, uint16_t(0)));
  const RDReportObject& object = *report.section(AreaKind::Report, false).GetObjects()[0];
  const Rect before = object.GetContentRect();
  must(report.submit<ChangeSummaryCommand>(object, SummaryChoice{.operation = vrSTMaximum}));
  // Unlike the sum above, a date and time keeps its left edge at 2000 and grows to the right.
  CHECK(object.GetPosition().x == 2000);
  CHECK(object.GetWidth() >= report.font()->GetAdvances().width("12/28/2001 12:08:58PM"));
  must(report.document().Undo());
  CHECK(object.GetContentRect() == before);
}

TEST_CASE("all cells of a cross-tab change their summary together") {
  CommandsReport report;
  RDCrossTabObject& grid =
      addCrossTab(report.section(AreaKind::Report, true), {.rows = {"Customers.Country"},
                                                           .columns = {"Customers.Name"},
                                                           .summaries = {"Orders.Amount", "Orders.Id"}});
  const std::string before = report.save();
  // Collects the name of the second summary from each cell. A set drops equal names, so one
  // element means that the cells agree.
  const auto shown = [&] {
    std::set<std::string> names;
    for (size_t i = 0; i < grid.GetDefinition().GetCellCount(); ++i)
      names.insert(grid.GetDefinition().GetCellAt(i)->GetFieldAt(1)->GetFormulaName());
    return names;
  };
  const auto sums = shown();
  REQUIRE(sums.size() == 1);
  // One object in one cell is enough to name the summary; the command carries the change to the
  // other cells. Index 1 is the summary of Orders.Id, and its field must stay while the operation
  // becomes a count.
  RDReportObject& object = *grid.GetDefinition().GetCellAt(2)->GetObjectAt(1);
  must(report.submit<ChangeSummaryCommand>(object, SummaryChoice{.operation = vrSTCount}));
  CHECK(shown().size() == 1);
  CHECK(shown() != sums);
  CHECK(grid.GetDefinition().GetSummarizedField(1) == &report.field("Orders.Id"));
  // The percentage is refused for this cell, so nothing is added to undo and the single Undo below
  // takes back the change to a count.
  CHECK(report.submit<ChangeSummaryCommand>(object, SummaryChoice{.percentageOf = uint16_t(0)}) ==
        error::notSupported);
  must(report.document().Undo());
  CHECK(shown() == sums);
  CHECK(report.save() == before);
}

TEST_CASE("cells that go from a count to names have room for these, and get their highlighting back") {
  CommandsReport report;
  const RDCrossTabObject& grid =
      addCrossTab(report.section(AreaKind::Report, true), {.rows = {"Customers.Country"},
                                                           .columns = {"Orders.Id"},
                                                           .summaries = {{"Customers.Name", vrSTCount}}});
  RDFieldObject &highlighted = *grid.GetDefinition().GetCellAt(0)->GetObjectAt(0),
                &changed = *grid.GetDefinition().GetCellAt(2)->GetObjectAt(0);
  // The rule compares with a number, which fits a count but not a name. It is set in another cell
  // than the one that is changed, to show that the command reaches this cell too.
  must(highlighted.SetHighlightingConditions({HighlightRule{.value1 = "100", .border = 1}}));
  const std::string before = report.save();
  must(report.submit<ChangeSummaryCommand>(changed, SummaryChoice{.operation = vrSTMaximum}));
  CHECK(highlighted.GetHighlightingConditions().empty());
  for (const RDFieldObject* cell : {&highlighted, &changed})  // Names are longer than their count.
    CHECK(cell->GetWidth() == cell->GetNaturalSize()->cx);
  // One undo restores the cells together, including the rule and the former widths, so the saved
  // report is the same as before.
  must(report.document().Undo());
  CHECK(report.save() == before);
}

}  // namespace vr
