/*
 * Tests how a data source finds its groups and records, and what a cancel, a stop, an edit or the
 * loss of another source does to it. Where real reading matters, the fixture loads seven orders,
 * and outline() gives the records that are left as text. Where only the state matters, Reading
 * takes the place of a source in the middle of a run, with answers that the test sets. The manager
 * owns the sources; uses keep them alive, while watches only tell whether they are still there.
 */
#include "engine/datasources/field_selection.h"
#include "framework/base/progress_listener.h"
#include "orders.h"
#include "platform/window/message_box.h"
#include "platform/window/script.h"
#include "report/bands/layout_edits.h"
#include "report/definition/change.h"
#include "report/definition/formatted_report.h"
#include "report/sources/data_source_manager.h"

using namespace vr;

namespace {

RDFormattedReport& viewOf(TestReport& report) {
  RDFormattedReport* view = nullptr;
  must(report.document().GetDataSourceManager()->GetFirstFormattedReport(view));
  return *view;
}

// In the middle of its reading.
struct Reading final : DSDataSource {
  explicit Reading(TestReport& report)
      : DSDataSource(viewOf(report), DSDataSourceParameters(&report.document())) {}
  // These answers come from the test, so that CheckCancel can be tried in each state without a
  // run.
  bool IsComplete() const override { return complete; }
  bool ReadsAllFirst() const override { return allFirst; }
  bool IsReadLimitReached(uint32_t, ReadingPoint) override { return atLimit; }
  using DSDataSource::cancelEndsReading_;
  bool complete = false, allFirst = false, atLimit = false;
};

}  // namespace

TEST_CASE_FIXTURE(Orders, "Levels count from the report inwards, and the page comes last") {
  groupByCountryAndCity();
  std::vector<uint16_t> levels;
  // Two groups take levels 1 and 2, which leaves 3 for the details and 4 for the page. The page's
  // pair stands first in the list all the same.
  for (const RDAreaPair* pair : viewOf(*this).GetAreaPairs()) levels.push_back(LevelOf(viewOf(*this), *pair));
  CHECK(levels == std::vector<uint16_t>{4, 0, 1, 2, 3});
}

TEST_CASE_FIXTURE(Orders, "Groups are found by a record, by a path and by a name") {
  groupByCountryAndCity();
  must(load());
  // The second city of the second country, as indices count from 0.
  const GroupPath talca{2, {1, 1}};
  GroupPath path;
  GroupPlace place;
  std::string name;
  CHECK(source().GetGroupPathOfRecord(2, 4, path, &name));
  CHECK((path == talca && name == "Talca"));
  // The seven records are numbered 0 to 6, so 7 is past the end.
  CHECK_FALSE(source().GetGroupPathOfRecord(2, 7, path));
  must(source().QueryGroupByPath(talca, place));
  CHECK((place.firstRecord == 3 && place.recordCount == 2 && place.number == 1));
  CHECK(source().GetGroupCountAtLevel(2) == 4);
  CHECK(source().GetGroupCountAtLevel(26) == 0);
  // The report itself counts as a group, beside 3 countries and 4 cities.
  CHECK(source().GetTotalGroupCount() == 1 + 3 + 4);

  DSDataSource::DrillDown drillDown;
  // At level 1 the same record yields its whole country, records 1 to 4, and the path is the first
  // step of Talca's.
  must(source().AskGroupNode(1, 4, drillDown, &path));
  CHECK((drillDown->firstRecord == 1 && drillDown->recordCount == 4 && path == talca.first(1)));
  must(source().AskGroupNodeByPath(talca, drillDown));
  CHECK(valueText(drillDown->GetConditionValue().data()) == std::string("Talca"));
  must(open()->FindRecordForValues(0, 1, 3, drillDown, &path));
  CHECK((drillDown->firstRecord == 3 && path == talca));
  CHECK(source().FindRecordForValues(0, 0, 3, {}, drillDown) == error::groupNotFound);
  // Three countries have the indices 0 to 2, so 3 is not found.
  CHECK(source().AskGroupNodeByPath({1, {3}}, drillDown) == error::groupNotFound);
  // A failed search leaves the drill-down empty, though an earlier one had filled it.
  CHECK_FALSE(drillDown);
  CHECK(Reading(*this).QueryGroupByPath(talca, place) == error::notSupported);
}

TEST_CASE_FIXTURE(Orders, "Paths count from the base path, down to its depth") {
  auto drillDown = std::make_unique<DSDrillDownParameters>();
  drillDown->groupPath = {2, {5, 3}};
  Reading source(*this);
  source.SetParameters(DSDataSourceParameters(&document(), std::move(drillDown)));
  const GroupPath relative{3, {0, 1, 7}}, absolute{3, {5, 4, 7}};
  // The base path is added step by step: 0 + 5 and 1 + 3 give 5 and 4. The third step lies deeper
  // than the base, so 7 stays as it is.
  CHECK(source.MakePathAbsolute(relative) == absolute);
  CHECK(source.MakePathRelative(absolute) == relative);
}

TEST_CASE_FIXTURE(Orders, "A filter searches in either direction, up to its limit") {
  groupByCountryAndCity();
  selectGroups("Sum({O.Amount}, {O.Country}) <> 24");  // records 1 to 4 are refused
  must(load());
  const struct {
    bool forward;
    std::optional<uint32_t> limit, found;
  } cases[] = {{true, {}, 5}, {true, 5, 5}, {true, 4, {}}, {false, {}, 0}, {false, 1, {}}};
  // Each search starts at record 3, which is refused. Forwards the first match is 5 and backwards
  // it is 0. The limit itself is still looked at: 5 finds record 5, but 4 ends the search before
  // it.
  for (auto& c : cases) {
    DSRecordStore record;
    must(use->ReadRecord(3, record, {nullptr, true, c.forward, c.limit}));
    CHECK((record.endOfData ? std::nullopt : std::optional(record.number)) == c.found);
  }
}

TEST_CASE_FIXTURE(Orders, "A cancel may become the wish to stop and keep what was read") {
  // A complete source stays cancelled. One that hands out records as they come turns the cancel
  // into a stop, unless cancelEndsReading is set. One that reads all first asks the user: yes
  // keeps what was read, no cancels. An answer of 0 means that no question is expected.
  const struct {
    bool complete, allFirst, cancelEndsReading;
    int answer;
    bool cancelled, stopRequested;
  } cases[] = {
      {true, true, false, 0, true, false},     {false, false, false, 0, false, true},
      {false, false, true, 0, true, false},    {false, true, false, IDYES, false, true},
      {false, true, false, IDNO, true, false},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    Reading source(*this);
    source.complete = c.complete;
    source.allFirst = c.allFirst;
    source.cancelEndsReading_ = c.cancelEndsReading;
    CHECK_FALSE(source.CheckCancel(true));
    if (c.answer) DialogScript::answer("Not all the data has been read.", c.answer);
    source.SetCancelled(true, CancelScope::OnlyThis);
    CHECK(source.CheckCancel(false) == c.cancelled);
    CHECK(source.IsStopRequested() == c.stopRequested);
    source.SetCancelled(true, CancelScope::OnlyThis);
    if (c.answer) CHECK(source.CheckCancel(false));  // nobody is asked twice
    CHECK(DialogScript::failures() == "");
  }

  // A limit that is reached ends the reading like a cancel, although SetCancelled was not called,
  // and requests the stop as well.
  Reading limited(*this);
  limited.atLimit = limited.cancelEndsReading_ = true;
  CHECK((limited.CheckCancel(false) && limited.IsStopRequested()));
}

TEST_CASE_FIXTURE(Orders, "Reading that is broken off") {
  struct Listener : DSReadProgressListener {
    void OnRecordCount(uint32_t) override {
      // Emptied before it is called, so the action happens once, at the first count that is
      // reported.
      if (act) std::exchange(act, nullptr)();
    }
    std::function<void()> act;
  } listener;
  SUBCASE("by a stop keeps its records") {
    listener.act = [&] {
      use->SetStopRequested(true);
    };
    must(load(&listener));
    CHECK(outline() == "0(1)0");
  }
  SUBCASE("by a cancel has none, until the next run") {
    addGroup(field("O.Country"));  // All records are read before the first is handed out.
    listener.act = [&] {
      CHECK_FALSE(use->CanBeReentered());
      // Keeps away the question that a cancel may raise while all records have to be read first.
      use->SetAskBeforeStop(false);
      use->SetCancelled(true, CancelScope::WithChildren);
    };
    must(load(&listener));
    CHECK(outline() == "");
    must(load());
    CHECK(outline() == "0(6)1 1(1 3 4 7)1 1(2 5)0");
  }
  SUBCASE("by the cancel of an export has none either, though they come one by one") {
    must(prepare());
    {
      // Lives only in this block, so the load after it is no longer an export.
      const WholeReading exported(*use);
      listener.act = [&] {
        use->SetCancelled(true, CancelScope::WithChildren);
      };
      must(use->ReadAllRecords(&listener));
    }
    CHECK(outline() == "");
    must(load());
    CHECK(outline() == "0(1 2 3 4 5 6 7)0");
  }
  SUBCASE("by the cancel of a viewer keeps its records, until a run that needs all") {
    must(prepare());
    listener.act = [&] {
      use->SetCancelled(true, CancelScope::WithChildren);
    };
    must(use->ReadAllRecords(&listener));
    // An ordinary load is content with the one record that was kept.
    must(load());
    CHECK(outline() == "0(1)0");
    must(prepare());
    // From here on all records are needed, so the same source has to read beyond the first.
    const WholeReading exported(*use);
    must(use->ReadAllRecords(nullptr));
    CHECK(outline() == "0(1 2 3 4 5 6 7)0");
  }
  SUBCASE("by an edit that removes what is evaluated has none, until the next run") {
    RDFormulaFieldDefinition& seen = addFormula("Seen", "WhileReadingRecords; NumberVar seen := {O.Id}");
    show(seen);
    listener.act = [&] {
      // The change is announced while the objects are still there. Then the object that shows the
      // field goes before the field itself, and seen must not be used after that.
      document().RDReportDocument::UpdateAllViews(nullptr, ChangeObjectRemoved);
      must(RemoveObject(definition(), *details().GetObjects()[0]));
      fields().RemoveField(seen);
    };
    must(load(&listener));
    CHECK_FALSE(use->IsComplete());
    CHECK(outline() == "");
    must(load());
    CHECK(outline() == "0(1 2 3 4 5 6 7)0");
  }
}

TEST_CASE_FIXTURE(Orders, "Data sources hold one use of each other, and end with the last") {
  DSDataSourceManager& manager = *document().GetDataSourceManager();
  auto add = [&] {
    auto made = std::make_unique<Reading>(*this);
    DSDataSourceBase* source = made.get();
    must(manager.RegisterDataSource(std::move(made), true));
    return source;
  };
  // Only user holds a use. The watches on first and second do not keep them alive, and turn null
  // when they are deleted.
  DataSourceUse user(add());
  const DataSourceWatch first(add()), second(add());

  SUBCASE("one that is kept stays without a user") {
    first->keep = 1;
    // Each use ends with its pass of the loop, and a source that is not kept ends with it.
    for (DSDataSourceBase* source : {first.get(), second.get()}) DataSourceUse used(source);
    CHECK((first && !second));
  }
  SUBCASE("children of earlier runs go, the others with their parent") {
    user->UpdateRunNumber();
    CHECK(user->AddChild(*first) == 0);
    CHECK(user->AddChild(*second) == 1);
    // The children added so far now belong to an earlier run. Adding second again renews it at its
    // old index 1 without a further use; first is not renewed, so ReleaseChildren lets it go.
    user->UpdateRunNumber();
    CHECK(user->AddChild(*second) == 1);
    CHECK(second->GetUseCount() == 1);
    user->ReleaseChildren(true);
    REQUIRE((!first && second));
    user->SetCancelled(true, CancelScope::WithChildren);
    CHECK(second->IsCancelled());
    user.Set(nullptr);
    CHECK_FALSE(second);
  }
  SUBCASE("a parent that is attached too is used once") {
    user->SetParentSource(first.get());
    // Attaching the parent clears the parent link, so one use is left. When second is attached
    // instead, that use ends and first is deleted.
    user->SetAttachedSource(first.get());
    CHECK((first->GetUseCount() == 1 && !user->GetParentSource()));
    user->SetAttachedSource(second.get());
    CHECK((!first && second->GetUseCount() == 1));
  }
  SUBCASE("one whose parent, child or attached source is deleted goes on") {
    DSDataSourceBase* child = add();
    user->SetParentSource(first.get());
    user->SetAttachedSource(second.get());
    user->AddChild(*child);
    // The list copies the pointers before the first removal, since the watches turn null as their
    // sources go.
    for (DSDataSourceBase* gone : {first.get(), second.get(), child}) manager.RemoveDataSource(*gone);
    REQUIRE(user);
    CHECK((!user->GetParentSource() && !user->GetAttachedSource() && user->GetChildren().empty()));
  }
}

TEST_CASE("A qualified name is split at its first dot") {
  // Without a dot, or with one at the very beginning, the table is empty. Later dots stay in the
  // field's name, as in b.c.
  const std::array<const char*, 3> cases[] = {
      {"Orders.Id", "Orders", "Id"}, {"a.b.c", "a", "b.c"}, {"Id", "", "Id"}, {".Id", "", ".Id"}};
  for (auto [name, table, field] : cases) {
    CHECK(DSFieldSelection(name).tableAlias == table);
    CHECK(DSFieldSelection(name).fieldName == field);
  }
}
