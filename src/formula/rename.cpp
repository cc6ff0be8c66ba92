#include "formula/rename.h"

#include <algorithm>
#include <unordered_set>

#include "formula/parse/formula_object.h"
#include "framework/base/error.h"
#include "framework/base/text.h"

namespace vr {
namespace {

std::string quoted(std::string_view name) {
  std::string text(name);
  QMString::Replace(text, "\"", "\"\"");
  return '"' + text + '"';
}

// Finds the string literal whose node starts there: its opening quote, and the byte behind the closing one.
// The node also spans brackets around it, and in them may stand comments. In the Basic syntax none can, since
// the line's end ends the statement too; so an apostrophe always opens a literal.
std::pair<size_t, size_t> literalAt(std::string_view text, size_t start) {
  while (text[start] != '"' && text[start] != '\'')
    start = text[start] == '/' ? text.find_first_of("\r\n", start) : start + 1;
  size_t end = start;
  while (end < text.size() && text[end] == text[start]) end = text.find(text[start], end + 1) + 1;
  return {start, end};
}

// Each formula comes before those that it names.
std::vector<FLFieldHold> usersFirst(const std::vector<FLFieldHold>& formulas) {
  std::unordered_set<FLField*> waiting;
  for (const FLFieldHold& formula : formulas)
    if (formula) waiting.insert(formula.get());

  struct Step {
    FLField* formula;
    size_t nextField = 0;
  };
  std::vector<Step> path;
  std::vector<FLFieldHold> ordered;
  for (const FLFieldHold& first : formulas) {
    if (waiting.erase(first.get())) path.push_back({first.get()});
    while (!path.empty()) {
      Step& step = path.back();
      const std::vector<FLField*>& named = step.formula->AsFormula()->GetCompiled().fields;
      if (step.nextField == named.size()) {
        ordered.emplace_back(step.formula);
        path.pop_back();
      } else if (FLField* field = named[step.nextField++]; waiting.erase(field)) {
        path.push_back({field});
      }
    }
  }
  std::ranges::reverse(ordered);
  return ordered;
}

}  // namespace

FLFormulaTextVisitor::FLFormulaTextVisitor(std::string_view newName, std::string_view oldName,
                                           FLFormulaInterface& host, std::vector<FLFunctionId> functions)
    : host_(host), oldName_(oldName), newText_(quoted(newName)), functions_(std::move(functions)) {}

void FLFormulaTextVisitor::AddFormula(FLFormula* formula) {
  if (formula) formulas_.emplace_back(&formula->GetField());
}

void FLFormulaTextVisitor::Run() {
  const QMErrorInfoPtr before = QMGetCurrentError();  // faults in the formulas are none of the rename
  for (const FLFieldHold& field : usersFirst(formulas_))
    if (field) Visit(*field->AsFormula());
  static_cast<void>(QMSetCurrentError(before));
}

void FLFormulaTextVisitor::Visit(FLFormula& formula) {
  const std::vector<uint32_t> places = findOldName(formula);
  if (places.empty()) return;

  const std::string_view source = formula.GetFormulaText();
  std::string output;
  size_t copied = 0;
  for (uint32_t place : places) {
    const auto [start, end] = literalAt(source, place);
    output.append(source.substr(copied, start - copied)).append(newText_);
    copied = end;
  }
  output.append(source.substr(copied));

  const bool wasCompiled = formula.IsCompiled();
  formula.SetFormulaTextAndSyntax(std::move(output), formula.GetSyntax());
  if (wasCompiled) static_cast<void>(formula.Compile());
}

// Where the literals with the old name start, in the order of the text. In all of these functions the name is
// the only argument.
std::vector<uint32_t> FLFormulaTextVisitor::findOldName(FLFormula& formula) const {
  std::vector<uint32_t> places;
  FLNodePtr tree;
  if (FLFormulaObject(host_).Parse(formula, tree)) return places;
  FLWalkTree(tree, [&](FLNodePtr& node) {
    if (!node->is(FLNodeKind::FunctionCall) || !std::ranges::count(functions_, node->function().id))
      return FLWalk::Children;
    const FLParseNode* name = node->right.get();
    if (name && name->is(FLNodeKind::StringLiteral) && equalInAnyCase(name->value().text(), oldName_))
      places.push_back(name->start);
    return FLWalk::Skip;
  });
  return places;
}

FLAlertRenameVisitor::FLAlertRenameVisitor(std::string_view newName, const FLAlert& alert,
                                           FLFormulaInterface& host)
    : FLFormulaTextVisitor(
          newName, alert.GetName(), host,
          {FLFunctionId::IsAlertEnabled, FLFunctionId::IsAlertTriggered, FLFunctionId::AlertMessage}) {}

FLRenameVisitor::FLRenameVisitor(std::string_view newName, std::string_view oldName, FLFormulaInterface& host)
    : FLFormulaTextVisitor(newName, oldName, host, {FLFunctionId::GridRowColumnValue}) {}

}  // namespace vr
