/*
 * Plays short scripts of commands against the history and compares the names left for undo and
 * redo. Commands are submitted to one subdocument, while undo, redo and the name lists are asked
 * of that one, the root or the other subdocument, so the tests pass only if the tree shares one
 * history. The letter that names a Command also decides which of its methods fails.
 */
#include "framework/document/history.h"

#include "notes.h"
#include "text_ids.h"

using namespace vr;

namespace {

// A command whose name tells what is special about it.
struct Command : QMCommand {
  char name;
  Command(QMDoc& d, char n) : QMCommand(d), name(n) {}
  // Gives diskFull if this command bears the given letter, else no error; a letter without a
  // special meaning, such as a, succeeds throughout.
  ErrorCode failsAs(char failing) const { return name == failing ? error::diskFull : ErrorCode(); }
  std::string GetName() const override { return {name}; }
  bool CanUndo() const override { return name != 'F'; }  // final
  ErrorCode Check() override { return failsAs('C'); }
  ErrorCode Do() override {
    QMThrowError(failsAs('T'));
    return failsAs('D');
  }
  ErrorCode Undo() override {
    // The history is emptied while it runs this command, which has to survive the call, as name is
    // read again below.
    if (name == 'E') document.ClearHistory();  // as a client does that hears of the change
    return failsAs('U');
  }
  ErrorCode Redo() override { return failsAs('R'); }
};

std::string joined(const QMStringArray& names) {
  std::string all;
  for (auto& name : names) all += name;
  return all;
}

}  // namespace

TEST_CASE("Commands are done, undone and redone") {
  // Names are listed in the order in which they would be undone or redone. "abc<<d" drops b and c
  // from redo, F empties both lists, and a command that fails in Check or Do leaves them alone. In
  // "aUb<<" the failing undo clears both; in "aRb<<>" the failing redo clears redo and keeps a.
  const struct {
    std::string steps;  // a letter is submitted, < undoes, > redoes
    std::string undo, redo;
    // Concerns the last step only. Undo or redo with nothing left is no error, as "<>" shows.
    bool lastFails = false;
  } cases[] = {
      {"<>", "", ""},           {"abc", "cba", ""},       {"abc<<", "a", "bc"},    {"abc<<<<>", "a", "bc"},
      {"abc<>>", "cba", ""},    {"abc<<d", "da", ""},     {"abc<F", "", ""},       {"ab<C", "a", "b", true},
      {"ab<D", "a", "b", true}, {"ab<T", "a", "b", true}, {"aUb<<", "", "", true}, {"aRb<<>", "a", "", true},
      {"aEb<<", "", ""},
  };
  for (auto& c : cases) {
    CAPTURE(c.steps);
    auto root = Notes::sample("a");
    QMDoc& sub = root->sub(0);
    ErrorCode last;
    for (char step : c.steps)
      last = step == '<'   ? sub.Undo()
             : step == '>' ? root->Redo()
                           : sub.SubmitCommand(std::make_unique<Command>(sub, step));
    CHECK(last == (c.lastFails ? error::diskFull : ErrorCode()));
    // Filled beforehand to show that the list is replaced, not added to.
    QMStringArray names{"left over"};
    CHECK(root->GetUndoNames(names) == int(c.undo.size()));
    CHECK(joined(names) == c.undo);
    CHECK(root->sub(1).GetRedoNames(names) == int(c.redo.size()));
    CHECK(joined(names) == c.redo);
    std::string undo, redo;
    CHECK(sub.GetUndoName(undo) == !c.undo.empty());
    CHECK(sub.GetRedoName(redo) == !c.redo.empty());
    CHECK(undo + "," + redo == c.undo.substr(0, 1) + "," + c.redo.substr(0, 1));
  }
}

TEST_CASE("A plain command has a name, and cannot be undone") {
  // Overrides nothing but Do, so the checks below see the defaults of QMCommand.
  struct Plain : QMCommand {
    using QMCommand::QMCommand;
    ErrorCode Do() override { return 0; }
  };
  auto document = makeKept<QMDoc>();
  CHECK(Plain(*document).GetName() == "Command");
  CHECK(Plain(*document, textId::saveAs).GetName() == "Save As");
  CHECK(Plain(*document).BlocksUndo());
  CHECK(Plain(*document).Undo() == error::notImplemented);
}
