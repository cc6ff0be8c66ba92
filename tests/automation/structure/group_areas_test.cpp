// What forms a group, its order, and how many of its instances are kept.
#include "client/Area.h"
#include "client/Areas.h"
#include "client/FieldDefinition.h"
#include "client/Report.h"
#include "client/SummaryFieldDefinition.h"
#include "report/commands/formats/new_field_object.h"
#include "report/definition/change.h"
#include "report/definition/sort_field.h"
#include "support/formula_total.h"
#include "support/handles.h"
#include "support/test_report.h"

using namespace vr;
using client::Area;
using client::Value;

namespace {

// A report with one group, held both as the definition's pair of areas and as the client's handle
// of the group header. The tests change it through the handle and check it through the pair. The
// report must stay the first member, since the others are initialised from it.
struct Grouped {
  TestReport test;
  RDGroupAreaPair& pair;
  Area area;

  explicit Grouped(const char* on = "Customers.Country", VRSortDirection order = vrAscendingOrder)
      : pair(test.addGroup(test.field(on), 0, order)),
        area(handleOf<client::Report>(test.document()).Areas()["GH"]) {}
  const RDGroupOptions& options() const { return pair.GetGroupOptions(); }
  // Gives an untyped handle, which can be passed where a client expects an object or be narrowed
  // with as.
  client::Object object(QMObjectWithProxy& of) const {
    return client::Object(ComPtr<IDispatch>(of.GetIDispatch(false)));
  }
  // In the group's footer.
  client::SummaryFieldDefinition addSummary(VRSummaryType operation) {
    RDSection& footer = *pair.GetFooterArea().GetSections()[0];
    // The 1 ties the summary to the group; a summary made without it covers the whole report and
    // cannot rank groups.
    RDSummaryFieldDefinition& summary = test.summary(test.field("Orders.Amount"), 1, operation);
    std::unique_ptr<RDReportObject> shown;
    must(makeFieldObject(footer, summary, {.face = "Liberation Sans", .size = 200}, shown));
    // Only now is the summary shown in the group, which the ranking tests need: making the
    // definition alone would put nothing in the footer.
    footer.AddObject(std::move(shown));
    return object(summary).as<client::SummaryFieldDefinition>();
  }
};

}  // namespace

// An empty failure marks a condition that is accepted. The stored number depends on the field's
// type as well: by hour is 2 for a time but 10 for a date with time. A refused condition leaves
// the 0 of a new group.
TEST_CASE("Conditions belong to the type of the group's field") {
  constexpr const char* kInvalid = "Invalid group condition.";
  const struct {
    const char* field;
    VRGroupCondition condition;
    const char* failure;
    int32_t stored;
  } kConditions[] = {
      {"Orders.Date", vrGCMonthly, "", 4},    {"Orders.Date", vrGCByHour, kInvalid, 0},
      {"Orders.Time", vrGCByHour, "", 2},     {"Orders.Time", vrGCMonthly, kInvalid, 0},
      {"Orders.Stamp", vrGCMonthly, "", 4},   {"Orders.Stamp", vrGCByHour, "", 10},
      {"Orders.Amount", vrGCAnyValue, "", 0}, {"Orders.Amount", vrGCDaily, kInvalid, 0},
      {"Orders.Shipped", vrGCToYes, "", 1},
  };
  for (auto& row : kConditions) {
    CAPTURE(row.field);
    CAPTURE(row.condition);
    Grouped group(row.field, vrOriginalOrder);
    CHECK(failureOf([&] { group.area.setGroupCondition(row.condition); }) == row.failure);
    CHECK(group.options().GetCondition() == row.stored);
    if (!*row.failure) CHECK(group.area.GroupCondition() == row.condition);
  }
}

TEST_CASE("Of a condition on true and false and an order that excludes it, the later counts") {
  // The group starts in ascending order; choosing the condition moves it to original order, and
  // choosing descending order afterwards drops the condition again.
  Grouped group("Orders.Shipped");
  group.area.setGroupCondition(vrGCToYes);
  CHECK(group.area.SortDirection() == vrOriginalOrder);
  // Saved and read again, the condition must still be there.
  CHECK(group.test.reread()->definition().GetGroupAreaPair(0)->GetGroupOptions().GetCondition() == 1);
  group.area.setSortDirection(vrDescendingOrder);
  CHECK(group.area.GroupCondition() == vrGCAnyValue);
}

TEST_CASE("A group in original order keeps it when its condition ends") {
  Grouped group("Orders.Shipped", vrOriginalOrder);
  group.area.setGroupCondition(vrGCToYes);
  // The test runs once for each subcase, with a fresh group, so the two ways of ending the
  // condition do not affect each other.
  SUBCASE("for any value") {
    group.area.setGroupCondition(vrGCAnyValue);
  }
  SUBCASE("for a field without it") {
    group.area.setGroupConditionField(group.object(group.test.field("Orders.Amount")));
  }
  CHECK(group.area.SortDirection() == vrOriginalOrder);
}

// Quarterly survives the change from a date to a date with time, but a time does not know it and
// falls back to by second. By hour is kept from a stamp to a time although the two store it as
// different numbers.
TEST_CASE("With another field, a group keeps its condition or takes the first that the field knows") {
  const struct {
    const char* before;
    VRGroupCondition condition;
    const char* after;
    VRGroupCondition expected;
  } kFields[] = {
      {"Orders.Date", vrGCQuarterly, "Orders.Stamp", vrGCQuarterly},
      {"Orders.Date", vrGCQuarterly, "Orders.Time", vrGCBySecond},
      {"Orders.Stamp", vrGCByHour, "Orders.Time", vrGCByHour},
      {"Orders.Date", vrGCQuarterly, "Orders.Amount", vrGCAnyValue},
  };
  for (auto& row : kFields) {
    CAPTURE(row.after);
    Grouped group(row.before);
    group.area.setGroupCondition(row.condition);
    group.area.setGroupConditionField(group.object(group.test.field(row.after)));
    CHECK(group.area.GroupCondition() == row.expected);
  }
}

// At first only the inner group is on the country, so the total belongs to level 2. Once the outer
// group gets the same field, two groups match and the formula moves to level 1.
TEST_CASE(
    "A formula means the outermost group of its field, also after a client has given a group that field") {
  Grouped outer("Customers.Name");
  TestReport& test = outer.test;
  test.addGroup(test.field("Customers.Country"));
  const FieldReference formula(
      nullptr, &test.addFormula("Total", "Sum ({Orders.Amount}, {Customers.Country})"), CountedAs::Use);
  CHECK(levelOfTotal(formula) == 2);
  outer.area.setGroupConditionField(outer.object(test.field("Customers.Country")));
  CHECK(levelOfTotal(formula) == 1);
}

TEST_CASE("Members of a group and of the details are refused elsewhere") {
  Grouped group;
  const client::Areas areas = handleOf<client::Report>(group.test.document()).Areas();
  const Area header = areas["RH"], details = areas["D"];
  CHECK(failureOf([&] { header.GroupNumber(); }) == "Not group area.");
  CHECK(failureOf([&] { details.setSortDirection(vrAscendingOrder); }) == "Not group area.");
  CHECK(failureOf([&] { header.DetailWidth(); }) == "Not detail area.");
  CHECK(failureOf([&] { details.setCopiesToPrint(0); }) == "E_INVALIDARG");
  details.setCopiesToPrint(3);
  CHECK(details.CopiesToPrint() == 3);
}

TEST_CASE("Hiding an area tells of each of its sections") {
  Grouped group;
  // A second section in the header, so that one change of the area has two sections to report.
  group.test.definition().InsertSection(group.pair.CreateSection(true, 1));
  int told = 0;
  group.test.onChange = [&](int32_t code, QMChangeData*) {
    told += code == ChangeSectionVisibility;
  };
  group.area.setSuppress(true);
  CHECK(told == 2);
}

TEST_CASE("Named groups exist only in a specified order") {
  Grouped group("Orders.Shipped", vrOriginalOrder);
  // Original order has no named groups, so the list is refused instead of coming back empty.
  CHECK(failureOf([&] { group.area.SpecifiedGroups(); }) == "vrSpecified is not set for sortDirection");
  CHECK(failureOf([&] { group.area.setSortDirection(VRSortDirection(4)); }) == "Invalid sort direction.");

  Grouped named;
  // Specified order gives a list of strings. Moving the group to a true or false field ends that
  // order, and a memo is refused as a group's field.
  named.area.setSortDirection(vrSpecifiedOrder);
  CHECK(named.area.SpecifiedGroups().vt == (VT_ARRAY | VT_BSTR));
  named.area.setGroupConditionField(named.object(named.test.field("Orders.Shipped")));
  CHECK(named.area.SortDirection() == vrAscendingOrder);  // two values need no names
  CHECK(failureOf([&] {
          named.area.setGroupConditionField(named.object(named.test.field("Orders.Notes")));
        }) == "E_INVALIDARG");
}

TEST_CASE("Groups are ranked by a summary that they show") {
  Grouped group;
  // A reference to the definition's own list, so the later checks see each change without fetching
  // it again.
  const auto& keys = group.test.definition().GetGroupSortFields();
  CHECK(failureOf([&] { group.area.setTopOrBottomNGroupSortOrder(vrTopNGroups); }) ==
        "Invalid summary field.");
  const auto sum = group.addSummary(vrSTSum), count = group.addSummary(vrSTCount);

  // With nothing else chosen, the ranking takes the first summary added and keeps one group. Top
  // groups need a descending key.
  group.area.setTopOrBottomNGroupSortOrder(vrTopNGroups);
  CHECK(group.area.NumberOfTopOrBottomNGroups() == 1);
  CHECK(group.area.TopOrBottomNSortField() == sum);
  REQUIRE(keys.GetSize() == 1);
  CHECK(keys[0]->GetDirection() == vrDescendingOrder);

  // The number, the discarding and the chosen summary all have to survive the switch from top to
  // bottom, which only turns the one key to ascending.
  group.area.setNumberOfTopOrBottomNGroups(3);
  group.area.setDiscardOtherGroups(true);
  group.area.setTopOrBottomNSortField(count);
  group.area.setTopOrBottomNGroupSortOrder(vrBottomNGroups);
  CHECK(group.options().GetTopOrBottomN() == 3);
  CHECK(group.area.DiscardOtherGroups());
  REQUIRE(keys.GetSize() == 1);
  CHECK(keys[0]->GetDirection() == vrAscendingOrder);
  CHECK(group.area.TopOrBottomNSortField() == count);

  RDSummaryFieldDefinition& ofReport = group.test.summary(group.test.field("Orders.Amount"));
  CHECK(failureOf([&] {
          group.area.setTopOrBottomNSortField(group.object(ofReport).as<client::SummaryFieldDefinition>());
        }) == "Invalid summary field.");

  // Sorting all groups keeps the key; leaving them unsorted removes it and sets the number back to
  // 0.
  group.area.setTopOrBottomNGroupSortOrder(vrAllGroupsSorted);
  CHECK(group.area.TopOrBottomNGroupSortOrder() == vrAllGroupsSorted);
  CHECK(keys.GetSize() == 1);
  group.area.setTopOrBottomNGroupSortOrder(vrAllGroupsUnsorted);
  CHECK(keys.IsEmpty());
  CHECK(group.options().GetTopOrBottomN() == 0);
}

// Choices made through the header and the footer reach the same group. Until an order is set they
// make no sort key, but they can already be read back.
TEST_CASE("What is chosen for the first groups before their order waits for it") {
  Grouped group;
  const auto& keys = group.test.definition().GetGroupSortFields();
  group.addSummary(vrSTSum);
  const auto count = group.addSummary(vrSTCount);
  const Area footer = handleOf<client::Report>(group.test.document()).Areas()["GF"];
  group.area.setNumberOfTopOrBottomNGroups(3);
  group.area.setDiscardOtherGroups(true);
  footer.setTopOrBottomNSortField(count);
  CHECK(keys.IsEmpty());
  CHECK(footer.NumberOfTopOrBottomNGroups() == 3);
  CHECK(footer.DiscardOtherGroups());

  // Sorting all groups first does not use up the waiting number, so the top groups still get 3.
  // The summary is the chosen count, not the sum that was added before it.
  for (const auto order : {vrAllGroupsSorted, vrTopNGroups}) {
    footer.setTopOrBottomNGroupSortOrder(order);
    REQUIRE(keys.GetSize() == 1);
    CHECK(group.area.TopOrBottomNGroupSortOrder() == order);
    CHECK(group.area.TopOrBottomNSortField() == count);
    CHECK(group.area.NumberOfTopOrBottomNGroups() == 3);
  }
  CHECK(group.options().GetTopOrBottomN() == 3);
  CHECK(group.options().DiscardsOtherGroups());

  // After a ranking has used the number, going back to sorting all groups clears it. From then on
  // the group's sort direction turns the summary key.
  group.area.setTopOrBottomNGroupSortOrder(vrAllGroupsSorted);
  CHECK(group.area.NumberOfTopOrBottomNGroups() == 0);
  for (const auto direction : {vrDescendingOrder, vrAscendingOrder}) {
    group.area.setSortDirection(direction);
    CHECK(keys[0]->GetDirection() == direction);
  }
}

TEST_CASE("Groups that are to be sorted wait for the summary, unless they are to stay as they are") {
  Grouped group;
  const auto& keys = group.test.definition().GetGroupSortFields();
  group.addSummary(vrSTSum);
  const auto count = group.addSummary(vrSTCount);
  // No summary has been chosen yet, so the order is not refused but reads back as unsorted. Asking
  // for unsorted next cancels the wait, and choosing a summary afterwards makes no key.
  group.area.setTopOrBottomNGroupSortOrder(vrAllGroupsSorted);
  CHECK(group.area.TopOrBottomNGroupSortOrder() == vrAllGroupsUnsorted);
  group.area.setTopOrBottomNGroupSortOrder(vrAllGroupsUnsorted);
  group.area.setTopOrBottomNSortField(count);
  CHECK(keys.IsEmpty());

  Grouped other;
  const auto sum = other.addSummary(vrSTSum);
  other.area.setTopOrBottomNGroupSortOrder(vrAllGroupsSorted);
  // A number set during the wait does not turn it into a ranking: once the summary is chosen, the
  // order is still that of sorting all groups.
  other.area.setNumberOfTopOrBottomNGroups(3);
  other.area.setTopOrBottomNSortField(sum);
  CHECK(other.test.definition().GetGroupSortFields().GetSize() == 1);
  CHECK(other.area.TopOrBottomNGroupSortOrder() == vrAllGroupsSorted);
}

TEST_CASE("The records of a tree name themselves before their parents") {
  Grouped group;
  const Area& area = group.area;
  // The field does not exist, yet the message is about the order of the calls: the missing
  // instance field is noticed first.
  CHECK(failureOf([&] { area.SetParentIDField("{No.Field}"); }) ==
        "You have to set instance ID field before setting parent ID field.");
  CHECK(failureOf([&] { area.InstanceIDField(); }) ==
        "Not a hierarchical group or instance/parent ID fields have not been set.");
  area.SetInstanceIDField("{Orders.Id}");
  // A name does not have the value type of the id, so the pair is refused; the customer's id is
  // accepted.
  CHECK(failureOf([&] { area.SetParentIDField("{Customers.Name}"); }) ==
        "The instance ID field and parent ID field have to be database fields with the same value type.");
  area.SetParentIDField("{Customers.Id}");
  CHECK(area.ParentIDField().Name() == "{Customers.Id}");

  // Only a tree has them read: they would keep records apart that look alike.
  const RDFieldDefinition &instance = group.test.field("Orders.Id"),
                          &parent = group.test.field("Customers.Id");
  // Both counts are added up, so turning the tree on must add one use to each field, 2 in all, and
  // turning it off must take both away.
  const uint32_t usesBefore = instance.GetUseCount() + parent.GetUseCount();
  area.setEnableHierarchicalGroupSorting(true);
  CHECK(instance.GetUseCount() + parent.GetUseCount() == usesBefore + 2);
  area.setEnableHierarchicalGroupSorting(false);
  CHECK(instance.GetUseCount() + parent.GetUseCount() == usesBefore);
  CHECK(area.ParentIDField().Name() == "{Customers.Id}");  // for the next time
}
