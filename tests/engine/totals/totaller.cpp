/*
 * Checks how a totaller turns the sorted records of a report into a tree of subtotals, and how
 * that tree is searched, named and written to a stream. The tests set up a small report with
 * groups and sums, then reach its groups by path, by record or from a neighbouring handle. Checks
 * inside whereverKept may meet a DSSpilledTotaller or another kind, so they have to hold for both.
 * Level 0 is the whole report; paths and records count from 0 in sorted order.
 */
#include "engine/totals/spill/spilled_totaller.h"
#include "framework/base/progress_listener.h"
#include "report/definition/formatted_report.h"
#include "totalled.h"

using namespace vr;
using enum FieldType;

namespace {

//   Chile: Ana 1 2, Bo 4    Peru: Cy 8    "Sweden  ": Ana 16, Di 32
struct Sales : Totalled {
  // The rows are given out of order; once grouped, record 0 is Ana's 1 and record 5 is Di's 32.
  // Each amount is a different power of two, so a sum tells which records went into it: 19 can
  // only be 1 + 2 + 16.
  explicit Sales(const std::string& where = "1")
      : Totalled(
            "SELECT * FROM (VALUES ('Peru', 'Cy', 8), ('Chile', 'Bo', 4), ('Sweden  ', 'Di', 32), "
            "('Chile', 'Ana', 1), ('Sweden  ', 'Ana', 16), ('Chile', 'Ana', 2)) WHERE " +
                where,
            {{"Country", String}, {"Name", String}, {"Amount", Currency}}) {
    groupBy("Country");
    groupBy("Name");
    for (uint16_t level : {0, 1, 2}) sums.push_back(&total(level, {&column("Amount")}));
  }
  std::vector<RDSummaryFieldDefinition*> sums;
};

// "400 levels bits groups", "402 level flags", "name@path/children", "403", "0"
std::string treeOf(Totalled& report, const GroupTreeWindow& window = {}) {
  std::string bytes;
  if (auto e = report.write(bytes, [&](auto& stream) { return report.totaller().Write(stream, window); }))
    return "error " + std::to_string(e.value);
  Texts records;
  must(report.read(bytes, [&](QMTSLVStream& in) {
    auto word = [&] {
      uint16_t v = 0;
      must(in.ReadCompactWord(v));
      return v;
    };
    auto number = [&] {
      int32_t v = 0;
      must(in.ReadCompactLong(v));
      return std::to_string(v);
    };
    // The tag starts at 1 only to enter the loop. The record with tag 0 ends it, but is noted and
    // closed first, which is why a complete tree ends in "0".
    for (uint16_t tag = 1, version; tag; must(in.EndReadRecord())) {
      uint32_t length = 0, bits = 0;
      uint8_t flags = 0;
      must(in.ReadRecordHeader(tag, version, length));
      CHECK(version == 1360);
      std::string text = std::to_string(tag);
      if (tag == 400 || tag == 402) text += " " + std::to_string(word());
      if (tag == 400) {
        must(in.ReadDWord(bits));
        text += " " + std::to_string(bits) + " " + number();
      }
      if (tag == 402) {
        must(in.ReadByte(flags));
        text += " " + std::to_string(flags);
      }
      if (tag == 401) {
        // The stream dictates this order: length of the path, name, positions, number of children,
        // then two values that are read only to get past them. ReadString replaces the tag, so
        // these records begin with their name.
        Texts path(word());
        must(in.ReadString(text));
        std::ranges::generate(path, number);
        text += "@" + joined(path, ".") + "/" + number();
        word();
        number();
      }
      records.push_back(text);
    }
  }));
  return joined(records, ", ");
}

}  // namespace

// Each mark is the start level, then the end level, with "-" for none. Record 0 also starts a
// country and a name, but only the outermost level, 0, is told. Bo starts a name and ends Chile,
// hence "21"; Peru's single record gives "11".
TEST_CASE("A record knows the outermost group that it starts, and that it ends") {
  Sales report;
  report.whereverKept([&] {
    Texts marks;
    DSRecordStore record(&report.source());
    for (uint32_t i = 0, position;; ++i) {
      must(report.totaller().PositionRecord(i, position, record));
      if (record.endOfData) break;
      marks.push_back((record.startsGroup ? std::to_string(record.GetStartLevel()) : "-") +
                      (record.endsGroup ? std::to_string(record.GetEndLevel()) : "-"));
    }
    CHECK(joined(marks) == "0- -2 21 11 12 20");

    DSTotallerBase& totaller = report.totaller();
    CHECK(totaller.GetGroupCount(2) == 5);
    CHECK(totaller.GetGroupCount(26) == 0);
    CHECK(totaller.GetSubtotalCount() == 9);
    CHECK(totaller.HasNextGroup(1, 2));
    // Next means next under the same parent: Bo is the last name in Chile, although Cy follows in
    // Peru.
    CHECK(!totaller.HasNextGroup(2, 2));
    CHECK(totaller.HasNextGroup(2, 1));
    CHECK(!totaller.HasNextGroup(0, 0));

    GroupPath path;
    std::string name;
    CHECK(totaller.GetGroupTextForRecord(2, 5, path, &name));
    CHECK(path == GroupPath{2, {2, 1}});
    CHECK(name == "Di");
    CHECK(!totaller.GetGroupTextForRecord(2, 6, path, &name));
    CHECK(totaller.AddRecord(record) == error::notSupported);
  });
}

// Each case takes one step from a path; "none" stands for an empty handle. Siblings share a
// parent, while steps in the level cross it: Bo of Chile has no next sibling, but Cy of Peru comes
// next in the level.
TEST_CASE("Handles lead to their neighbours") {
  using Step = ErrorCode (DSSubtotalHandle::*)(SubtotalHandle&) const;
  using H = DSSubtotalHandle;
  const std::tuple<GroupPath, Step, const char*, GroupPath> cases[] = {
      {{2, {0, 0}}, &H::GetNextSibling, "Bo", {2, {0, 1}}},
      {{2, {0, 1}}, &H::GetNextSibling, "none", {}},
      {{2, {0, 1}}, &H::GetNextInLevel, "Cy", {2, {1, 0}}},
      {{2, {2, 1}}, &H::GetPreviousSibling, "Ana", {2, {2, 0}}},
      {{2, {1, 0}}, &H::GetPreviousSibling, "none", {}},
      {{2, {1, 0}}, &H::GetPreviousInLevel, "Bo", {2, {0, 1}}},
      {{2, {0, 0}}, &H::GetPreviousInLevel, "none", {}},
      {{2, {1, 0}}, &H::GetParent, "Peru", {1, {1}}},
      {{}, &H::GetParent, "none", {}},
      {{}, &H::GetNextInLevel, "none", {}},
  };
  Sales report;
  report.whereverKept([&] {
    SubtotalHandle handle;
    for (auto& [from, step, name, path] : cases) {
      must(report.totaller().FindSubtotal(from, handle));
      // The handle is also the output, so a step has to cope with the replacement of the very
      // handle through which it was called.
      must((*handle.*step)(handle));
      CHECK(report.name(handle) == name);
      if (handle) CHECK(handle->path == path);
    }
    // The index counts sorted records, not children: record 3 is the only one in Peru.
    must(report.group()->GetChildForSortedIndex(3, handle));
    CHECK(report.name(handle) == "Peru");
    // The stored name ends in two spaces. With false they count and nothing is found; with true
    // the plain name finds Sweden, 16 + 32 = 48.
    must(report.group()->FindChildByName("Sweden", handle, false));
    CHECK(!handle);
    must(report.group()->FindChildByName("Sweden", handle, true));
    CHECK(report.shown(handle, *report.sums[1]) == "48");

    std::unique_ptr<DSDrillDownParameters> drillDown;
    must(handle->MakeDrillDownParameters(drillDown));
    CHECK(std::tuple(drillDown->groupLevel, drillDown->firstRecord, drillDown->recordCount) ==
          std::tuple(1, 4, 2));
    CHECK(drillDown->GetConditionValue() == ValueBytes::OfText("Sweden  "));
  });
}

TEST_CASE("What lies outside the tree is not found") {
  Sales report;
  report.whereverKept([&] {
    DSTotallerBase& totaller = report.totaller();
    SubtotalHandle h;
    const ErrorCode notFound =
        dynamic_cast<DSSpilledTotaller*>(&totaller) ? error::storedSubtotalNotFound : error::subtotalNotFound;
    const ErrorCode position = error::invalidGroupPosition;
    CHECK(failedWith(totaller.GetSubtotalForRecord(3, 0, h), notFound, position));
    CHECK(failedWith(totaller.GetSubtotalForRecord(1, 6, h), notFound, error::recordOutOfRange));
    CHECK(failedWith(totaller.FindSubtotal({1, {3}}, h), notFound, position));
    CHECK(failedWith(totaller.FindSubtotal({3, {}}, h), notFound, position));
    CHECK(failedWith(report.group()->GetChild(3, h), notFound, position));
    // Peru holds record 3 alone, so record 2, which belongs to Chile, is out of its range.
    CHECK(failedWith(report.group({1})->GetChildForSortedIndex(2, h), notFound, error::recordOutOfRange));
    // Going past the last country fails, whereas the steps to "none" in the table above succeed
    // with an empty handle.
    CHECK(failedWith(report.group({2})->GetNextInLevel(h), notFound, error::recordOutOfRange));
    Ref<DSDataValue> value;
    CHECK(report.group()->GetSummaryValue(*report.sums[1], value) == error::notSupported);
  });
}

TEST_CASE("Without records nothing is found, and nothing fails") {
  Sales report("0");
  report.whereverKept([&] {
    SubtotalHandle handle;
    CHECK(report.totaller().GetSubtotalForRecord(7, 7, handle) == 0);
    CHECK(!handle);
    CHECK(!report.group());
    DSRecordStore record;
    uint32_t position;
    CHECK(report.totaller().PositionRecord(0, position, record) == 0);
    CHECK(record.endOfData);
    // The head still tells two levels and the bits of levels 0 to 2, 1 + 2 + 4 = 7, but no level
    // follows it.
    CHECK(treeOf(report) == "400 2 7 0, 0");
  });
}

TEST_CASE("A formula may name the groups, also one that the user chose as a field") {
  Sales report;
  RDGroupOptions& options = report.definition().GetGroupAreaPair(1)->GetGroupOptions();
  options.SetGroupNameFormula(&report.use(report.addFormula("Label", "{T.Name} + \" of \" + {T.Country}")));
  const Texts own{"Ana", "Bo"}, byFormula{"Ana of Chile", "Bo of Chile"};
  for (int32_t source : {0, 1, RDGroupOptions::kNameFromFormula}) {
    CAPTURE(source);
    options.groupNameSource = source;
    report.whereverKept([&] {
      CHECK(report.names(report.group({0})) == (source ? byFormula : own));
      std::string value;
      must(report.group({0, 1})->GetFormattedGroupValue(value));
      // The formula changes the group's name, not the value it was grouped by.
      CHECK(value == "Bo");
    });
  }
}

TEST_CASE("Records that are said to arrive in order end their groups as they close") {
  Totalled report("VALUES ('A', 1), ('A', 2), ('B', 4), ('A', 8)", {{"Name", String}, {"Amount", Currency}});
  report.groupBy("Name");
  auto &all = report.total(0, {&report.column("Amount")}), &sum = report.total(1, {&report.column("Amount")});
  CHECK(report.names(report.group()) == Texts{"A", "B"});

  // Told that the records are in order, the totaller opens a third group for the A after B, where
  // the report's own totals above have only A and B.
  DSTotallerBase& totaller = report.feedOwn(*report.info(), true);
  CHECK(totaller.GetInfo().CanSpill());
  Texts sums;
  for (auto& group : report.children(*report.group())) sums.push_back(report.shown(group, sum));
  CHECK(joined(sums) == "3 4 8");
  auto isFinished = [&](uint32_t group) {
    const DSSummaryArray* summaries;
    must(report.group({group})->GetSummaries(summaries));
    return summaries->IsFinished();
  };
  // B closed when the next A arrived. The last group could still get records, so it stays open
  // until FinishTotals.
  CHECK(isFinished(1));
  CHECK(!isFinished(2));

  struct Listener : DSReadProgressListener {
    void OnBegin() override { heard += "("; }
    void OnEnd(ErrorCode) override { heard += ")"; }
    std::string heard;
  } listener;
  must(totaller.FinishTotals(&listener));
  CHECK(listener.heard == "()");
  CHECK(report.group({2})->GetFirstSortedIndex() == 3);
  CHECK(report.shown(report.group({0}), sum) == "3");
  CHECK(report.shown(report.group(), all) == "15");
}

// With one group kept, Sweden (48) comes first, and Chile and Peru merge into Others at position
// 1, 7 + 8 = 15. The path to Others gives two sets of summaries, the report's and its own.
TEST_CASE("A drill-down into others is given the totals of the levels around it") {
  Sales whole;
  whole.rankBy(*whole.sums[1], vrDescendingOrder, 1);
  SuppliedTotals around;
  must(whole.totaller().GetPathSummaries({1, {1}}, around));
  CHECK(around.mergeKinds == std::vector{MergeKind::None, MergeKind::Others});

  must(whole.feedOwn(*whole.info(false, 2), false, around).FinishTotals());  // with all records, to tell
  CHECK(whole.names(whole.group()) == Texts{"Others"});
  CHECK(whole.shown(whole.group(), *whole.sums[0]) == "63");
  // The records fed here add up to 63, so 15 shows that the given sum was used. The level below is
  // totalled from the records: Ana gets 1 + 2 + 16 = 19 across countries.
  CHECK(whole.shown(whole.group({0}), *whole.sums[1]) == "15");
  CHECK(whole.group({0})->GetRange(0) == RecordRange{0, 6});
  CHECK(whole.shown(whole.group({0, 0}), *whole.sums[2]) == "19");
}

// The one stored record is added twice, with 3 and then 5 put in as its inner count. The outer
// count adds these to 8; counting the records would give 2.
TEST_CASE("Records that are totals already feed the innermost summaries with their own values") {
  Totalled report("VALUES ('A')", {{"Name", String}});
  report.groupBy("Name");
  auto& inner = report.total(1, {&report.column("Name"), vrSTCount});
  auto& outer = report.total(0, {&report.column("Name"), vrSTCount});
  DSTotaller::Slot totaller;
  must(DSTotaller::Create(totaller, *report.info(true), false, report.source()));
  for (int32_t count : {3, 5}) {
    DSRecordStore record(&report.source());
    must(report.source().ReadStoredRecord(0, record));
    must(record.SetFieldText(inner, &count));
    must(totaller->AddRecord(record));
  }
  must(totaller->FinishTotals());
  SubtotalHandle all;
  must(totaller->FindSubtotal({}, all));
  CHECK(report.shown(all, outer) == "8");

  report.total(0, {&report.column("Name"), vrSTMaximum});  // no group has it
  Ref<DSTotallerInfo> info;
  RDFormattedReport& view = report.source().GetFormattedReport();
  must(DSTotallerInfo::Create(info, view, true));  // It shows only in areas that the records know nothing of.
  must(view.Build(view.GetRange()));
  CHECK(DSTotallerInfo::Create(info, view, true) == error::notSupported);
}

TEST_CASE("What a percentage rests on is not totalled while only undo keeps that percentage") {
  Sales report;
  const auto find = [&](uint16_t level, const SummaryOperands& operands) {
    RDSummaryFieldDefinition* found = nullptr;
    must(report.fields().GetGroupSummaryField(report.definition().GetAreaPairForLevel(level), operands,
                                              found));
    return found;
  };
  const SummaryOperands largest{&report.field("T.Amount"), vrSTMaximum};
  const FieldReference kept(nullptr, find(1, {find(1, largest), vrSTDPercentage, find(0, largest)}),
                            CountedAs::Hold);
  FieldReference(nullptr, kept.get());  // Somebody has shown it.
  // The one summary at each level is the sum of the amounts; a maximum totalled for the percentage
  // would be a second.
  for (uint16_t level : {0, 1}) CHECK(report.info(false)->GetSubtotalInfo(level).GetSummaries().size() == 1);
}

TEST_CASE("The group tree is written level by level") {
  Sales report;
  const GroupPath sweden{1, {2}}, none{};
  report.whereverKept([&] {
    CHECK(treeOf(report) ==
          "400 2 7 3, 402 1 0, Chile@0/2, Peru@1/1, Sweden  @2/2, 403, "
          "402 2 0, Ana@0.0/0, Bo@0.1/0, Cy@1.0/0, Ana@2.0/0, Di@2.1/0, 403, 0");
    // Starting at child 1 of Sweden leaves out Ana, yet Di keeps its position from the full tree.
    // Sweden has only children 0 and 1, so a start at 2 is refused below.
    CHECK(treeOf(report, {&sweden, 1}) == "400 2 7 3, 402 1 0, Sweden  @2/2, 403, 402 2 0, Di@2.1/0, 403, 0");
    CHECK(treeOf(report, {&none, 1, 1, {1}}) == "400 2 7 3, 402 1 0, Peru@1/1, 403, 0");
    CHECK(treeOf(report, {&sweden, 2}) == "error 30347");
  });
}

TEST_CASE("A window of the group tree lies around its path") {
  struct Case {
    uint32_t groups, entry;
    uint16_t size;
    uint32_t first, last;
  };
  // Entry 10 with size 5 stands in the middle, 8 to 12. Near the end the window is cut, not moved:
  // 38 gives 36 to 39. The last entry differs: 39 fills all five places backwards. Size 0 gives
  // the entry alone.
  const Case cases[] = {
      {40, 10, 5, 8, 12}, {40, 38, 5, 36, 39}, {40, 39, 5, 35, 39}, {3, 2, 10, 0, 2}, {40, 7, 0, 7, 7}};
  for (const Case& c : cases) {
    const std::string groups = std::to_string(c.groups);
    // The letters stand for the tens and ones of i, so names sort like numbers: 1 gives "ab", 10
    // "ba" and 40 "ea".
    Totalled report("WITH RECURSIVE n(i) AS (VALUES (1) UNION ALL SELECT i + 1 FROM n WHERE i < " + groups +
                        ") SELECT char(96 + i / 10 + 1, 97 + i % 10) FROM n",
                    {{"Name", String}});
    report.groupBy("Name");
    std::string wanted = "400 1 3 " + groups + ", 402 1 0, ";
    for (uint32_t i = c.first; i <= c.last; ++i)
      wanted += report.name(report.group({i})) + "@" + std::to_string(i) + "/0, ";
    const GroupPath path{1, {c.entry}};
    CHECK(treeOf(report, {&path, 0, 0, {c.size}}) == wanted + "403, 0");
  }
}

TEST_CASE("Of thirty levels, paths and the group tree hold twenty-five") {
  Totalled report("VALUES ('a', 'x'), ('a', 'y')", {{"Outer", String}, {"Inner", String}});
  for (int level = 1; level <= 30; ++level) report.groupBy(level < 30 ? "Outer" : "Inner");
  SubtotalHandle group;
  // Level 30 can be reached by record and walked between siblings, although the handle's path
  // stops at 25 positions.
  must(report.totaller().GetSubtotalForRecord(30, 0, group));
  must(group->GetNextSibling(group));
  CHECK(report.name(group) == "y");
  CHECK(group->path.count == 25);
  const std::string tree = treeOf(report);
  // 67108863 is 2 to the power of 26, less 1: a bit for each of the levels 0 to 25.
  CHECK(tree.starts_with("400 25 67108863 1, "));
  CHECK(tree.find("402 25") != tree.npos);
  CHECK(tree.find("402 26") == tree.npos);
}
