// Steps, groups, and the commands that others derive from.
#include <doctest/doctest.h>

#include "report/commands/command_groups.h"
#include "report/commands/kept_object.h"
#include "report/commands/value_command.h"
#include "report/objects/design.h"
#include "text_ids.h"

namespace vr {
namespace {

// Notes each call as a letter and its own number: "c1 d1 u1 r1". Those that `failing` lists answer an error.
struct CallLog {
  // `failing` is searched as plain text, so "d3 u2" makes two calls fail. This is exact only while
  // the numbers have one digit.
  std::string failing, calls;
};

class LoggedCommand : public QMCommand {
 public:
  LoggedCommand(QMDoc& document, CallLog& log, int number)
      : QMCommand(document), log_(log), number_(number) {}
  bool CanUndo() const override { return true; }
  ErrorCode Check() override { return note('c'); }
  ErrorCode Do() override { return note('d'); }
  ErrorCode Undo() override { return note('u'); }
  ErrorCode Redo() override { return note('r'); }

 private:
  ErrorCode note(char letter) {
    const std::string call = letter + std::to_string(number_);
    // The call is noted before it may fail, so a failing call is the last one of its stage in the
    // log.
    log_.calls += (log_.calls.empty() ? "" : " ") + call;
    if (log_.failing.find(call) == std::string::npos) return 0;
    // An undo fails with a single error. The others wrap memoryFull in sectionNotGrown, so that a
    // test can see whether the inner cause survives the way back.
    return letter == 'u' ? QMSetError(error::notSupported)
                         : QMSetError(error::sectionNotGrown, QMSetError(error::memoryFull));
  }
  CallLog& log_;
  int number_;
};

template <class Group>
std::unique_ptr<QMCommand> groupOfThree(RDReportDocument& document, CallLog& log) {
  auto group = std::make_unique<Group>(document);
  for (int number : {1, 2, 3}) group->Add(std::make_unique<LoggedCommand>(document, log, number));
  return group;
}

int undoCount(const QMDoc& document) {
  // The names are only needed for the call, which answers how many there are.
  QMStringArray names;
  return document.GetUndoNames(names);
}

// Like many setters of the model, it has changed the object by the time that it fails.
class WidthCommand : public ValueCommand<int32_t, ObjectCommand> {
 public:
  WidthCommand(RDReportDocument& document, RDReportObject& object, int32_t width)
      : ValueCommand(width, document, kNoName, object) {}

 private:
  ErrorCode get(int32_t& width) const override {
    RDReportObject* object = nullptr;
    // Looks the object up on each call instead of keeping a pointer, since another object may have
    // been made in its place by the time of an undo.
    if (auto e = findObject(object)) return e;
    width = object->GetWidth();
    return 0;
  }
  ErrorCode set(const int32_t& width) override {
    RDReportObject* object = nullptr;
    if (auto e = findObject(object)) return e;
    object->SetWidth(width);
    // Zero stands in for a setter that runs out of memory after its change, so the base class has
    // something to put back.
    if (width == 0) throw std::bad_alloc();
    return 0;
  }
};

}  // namespace

TEST_CASE("a group is submitted, undone and redone, all or nothing") {
  const auto composite = groupOfThree<QMCompositeCommand>, undoGroup = groupOfThree<QMUndoGroupCommand>,
             stepwise = groupOfThree<QMStepwiseGroupCommand>;
  // A composite and an undo group check all steps before they do the first, a stepwise group
  // checks each step just before doing it. If a step fails, those already done are undone from the
  // last to the first, but not the failing one. A composite that succeeded is undone forwards, the
  // other two backwards. Two entries are left after a full round, one if the group failed but was
  // rolled back, and none once an undo fails, because the older command can no longer be reached
  // reliably.
  const struct {
    decltype(composite) make;
    std::string failing, calls;
    ErrorCode result;
    int leftToUndo;  // One older command is there at the start.
  } cases[] = {
      {composite, "", "c1 c2 c3 d1 d2 d3 u1 u2 u3 r1 r2 r3", 0, 2},
      {undoGroup, "", "c1 c2 c3 d1 d2 d3 u3 u2 u1 r1 r2 r3", 0, 2},
      {stepwise, "", "c1 d1 c2 d2 c3 d3 u3 u2 u1 r1 r2 r3", 0, 2},
      {composite, "c2", "c1 c2", error::sectionNotGrown, 1},
      {composite, "d3", "c1 c2 c3 d1 d2 d3 u2 u1", error::sectionNotGrown, 1},
      {stepwise, "c2", "c1 d1 c2 u1", error::sectionNotGrown, 1},
      {stepwise, "d3 u2", "c1 d1 c2 d2 c3 d3 u2", error::sectionNotGrown, 0},  // There is no way back.
      {undoGroup, "u2", "c1 c2 c3 d1 d2 d3 u3 u2", error::notSupported, 0},
      {undoGroup, "r3", "c1 c2 c3 d1 d2 d3 u3 u2 u1 r1 r2 r3 u2 u1", error::sectionNotGrown, 1},
  };
  for (const auto& one : cases) {
    CAPTURE(one.calls);
    CallLog log{one.failing};
    TestReport report;
    RDReportDocument& document = report.document();
    // An empty composite serves as the older command, which shows whether a failure costs the
    // history before it.
    must(document.SubmitCommand(std::make_unique<QMCompositeCommand>(document)));

    ErrorCode result = document.SubmitCommand(one.make(document, log));
    // Each stage runs only if the one before succeeded, so the log ends with the first failure and
    // its rollback.
    if (!result) result = document.Undo();
    if (!result) result = document.Redo();
    CHECK(log.calls == one.calls);
    CHECK(result == one.result);
    CHECK(undoCount(document) == one.leftToUndo);
    if (result == error::sectionNotGrown) CHECK(QMGetCurrentError()->HasCode(error::memoryFull));
  }
}

TEST_CASE("steps that are built anew replace those that were undone") {
  CallLog log;
  TestReport report;
  CommandSteps steps(report.document());
  // Step 1 is done and undone, then step 2 takes its place. That is why abandon undoes only 2, and
  // the log has no second u1.
  must(steps.run(std::make_unique<LoggedCommand>(report.document(), log, 1)));
  must(steps.undo());
  must(steps.run(std::make_unique<LoggedCommand>(report.document(), log, 2)));
  // A null step is accepted and does nothing.
  must(steps.run(nullptr));
  // Abandon hands back the error that it was given, so a caller can return it directly.
  CHECK(steps.abandon(QMSetError(error::memoryFull)) == error::memoryFull);
  CHECK(log.calls == "c1 d1 u1 c2 d2 u2");
}

TEST_CASE("a barrier empties the history, also from within a group") {
  TestReport report;
  RDReportDocument& document = report.document();
  must(document.SubmitCommand(std::make_unique<QMUndoGroupCommand>(document, textId::moveResize)));
  std::string name;
  CHECK(document.GetUndoName(name));
  CHECK(name == "Move/Resize");

  auto group = std::make_unique<QMUndoGroupCommand>(document);
  CHECK_FALSE(group->BlocksUndo());
  group->Add(std::make_unique<HistoryBarrierCommand>(document));
  // One barrier inside makes the whole group block undo. Submitting it drops the Move/Resize entry
  // as well as the group itself.
  CHECK(group->BlocksUndo());
  must(document.SubmitCommand(std::move(group)));
  CHECK(undoCount(document) == 0);
}

TEST_CASE("a value command on an object") {
  Design report;
  RDReportDocument& document = report.document();
  RDFieldObject& object = report.addField(report.field("Orders.Amount"));
  // Finds the field anew each time, because `object` may be gone once it has been taken out and
  // made again.
  const auto width = [&] {
    return report.first<RDFieldObject>().GetWidth();
  };
  // The field starts 1500 wide and goes to 700, then 900. The second command remembers 700 and the
  // first 1500, so undoing them backwards ends at 1500.
  auto twice = std::make_unique<QMUndoGroupCommand>(document);
  twice->Add(std::make_unique<WidthCommand>(document, object, 700));
  twice->Add(std::make_unique<WidthCommand>(document, object, 900));
  must(document.SubmitCommand(std::move(twice)));
  KeptObject kept;

  SUBCASE("finds the object that was made in its place") {
    must(kept.takeOut(object));
    // The object that comes back is a new one in the old place, and the commands must find it by
    // that place.
    must(kept.putBack(report.definition()));
    must(document.Undo());
    CHECK(width() == 1500);
    must(document.Redo());
    CHECK(width() == 900);
  }
  SUBCASE("fails if its location names nothing") {
    must(kept.takeOut(object));
    CHECK(document.Undo() == error::notSupported);
  }
  SUBCASE("puts the old value back after a failure") {
    // The exception arrives as an error, after the width was set to 0. The command restores 900
    // and does not enter the history, which keeps only the group.
    CHECK(document.SubmitCommand(std::make_unique<WidthCommand>(document, object, 0)) == error::memoryFull);
    CHECK(width() == 900);
    CHECK(undoCount(document) == 1);
  }
}

}  // namespace vr
