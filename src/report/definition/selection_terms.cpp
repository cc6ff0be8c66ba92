/*
 * Parses a selection formula, takes its tree apart into the terms that "and" or "or" joins, and
 * puts their texts together again. Terms are pointers into the tree, and their text is cut from
 * the formula by each node's start and end, so tree and text must belong together and outlive the
 * terms. Simplifying replaces nodes but keeps those places, which lets a simplified tree still be
 * cut from the unchanged text. Brackets are added on joining only where a term would otherwise
 * take in its neighbour.
 */
#include "report/definition/selection_terms.h"

#include <algorithm>
#include <unordered_set>

#include "formula/compile/substituter.h"
#include "formula/compile/summaries.h"
#include "formula/parse/formula_object.h"
#include "report/definition/formula_interface.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"

namespace vr {
namespace {

using N = FLNodeKind;

// Null if the formula belongs to no report document; parsing then answers null, and simplifying
// leaves the tree alone.
RDReportFormulaInterface* formulaHostOf(RDFormulaFieldDefinition& formula) {
  auto* report = dynamic_cast<RDReportDocument*>(formula.GetDocument());
  return report ? report->GetFormulaInterface() : nullptr;
}

// Visits the nodes from left to right, until `visit` answers false. A formula may have more terms than the
// stack has room for.
template <class Visit>
bool visitNodes(const FLParseNode* tree, Visit&& visit) {
  std::vector<const FLParseNode*> pending{tree};
  while (!pending.empty()) {
    const FLParseNode* node = pending.back();
    pending.pop_back();
    if (!node) continue;
    if (!visit(*node)) return false;
    // The right child goes in first, so that the left one is popped first. Null children are
    // skipped when they come up.
    pending.insert(pending.end(), {node->right.get(), node->left.get()});
  }
  return true;
}

std::vector<const FLParseNode*> collectTerms(const FLParseNode* tree, N joint) {
  std::vector<const FLParseNode*> terms, pending{tree};
  while (!pending.empty()) {
    const FLParseNode* node = pending.back();
    pending.pop_back();
    if (!node) continue;
    // Only nodes of this joint are opened, whatever brackets the text has: "a and (b and c)" gives
    // three terms, while "a and (b or c)" gives two. A null tree gives none.
    if (node->is(joint))
      pending.insert(pending.end(), {node->right.get(), node->left.get()});
    else
      terms.push_back(node);
  }
  return terms;
}

// ---- Simplifying

void takePlace(FLNodePtr& slot, FLNodePtr inner) {
  // The place is copied before the assignment, which drops the old node. `inner` is passed by
  // value, so it is already detached from that node.
  inner->start = slot->start;
  inner->end = slot->end;
  slot = std::move(inner);
}

// The compiler's own steps would also change what stands around a call.
void simplifyCall(FLNodePtr& slot, FLFormulaInterface& host, RDFormulaFieldDefinition& formula) {
  const FLFunctionId id = slot->function().id;
  if (const FLBuiltin* function = FLFindBuiltin(id); function && function->isSummary()) {
    FLFormulaCompiler compiler(host, &formula);
    static_cast<void>(FLReplaceCallByField(compiler, slot));
  } else if (id == FLFunctionId::DateSerial || id == FLFunctionId::TimeSerial) {
    const auto arguments = FLListItems(slot->right.get());
    // Arguments that are fields or expressions have no fixed value, so the call stays. A negative
    // argument passes only after its UnaryMinus has become a literal: operands have to be
    // simplified before the call.
    if (!std::ranges::all_of(arguments, [](auto* one) { return one->is(N::NumberLiteral); })) return;
    FLFormulaCompiler compiler(host, &formula);
    if (compiler.CheckTypes(slot)) static_cast<void>(FLValueSubstituter(host).Run(formula, slot));
  } else {
    slot->FoldDateCall();
  }
}

void simplifyNode(FLNodePtr& slot, FLFormulaInterface& host, RDFormulaFieldDefinition& formula) {
  FLNodePtr& operand = slot->left;
  const bool ofNumber = operand && operand->is(N::NumberLiteral);
  // "not not not a" ends as "not a". The node that moves up takes over the place of the outer
  // "not", so its text still has all three.
  if (slot->is(N::Not) && operand->is(N::Not))
    takePlace(slot, std::move(operand->left));
  else if (slot->is(N::UnaryMinus) && ofNumber)
    slot->SetLiteral(FLRunValue::Exact(0 - operand->value().scaled(), operand->value().kind()));  // never -0
  else if ((slot->is(N::UnaryPlus) || slot->is(N::ToCurrency)) && ofNumber)
    takePlace(slot, std::move(operand));
  else if (slot->is(N::FunctionCall))
    simplifyCall(slot, host, formula);
}

// ---- Joining

// Whether it takes in an "and" or "or" that follows or precedes it.
bool bindsWeaker(N kind, Joint joint) {
  switch (kind) {
    // Beside "and", "a or b" would lose its b: "a or b and c" means "a or (b and c)". Beside
    // another "or" it can stand as it is.
    case N::Or: return joint == Joint::And;
    case N::Xor:
    case N::Eqv:
    case N::Imp:
    case N::If:
    case N::Assign:
    case N::AssignElement:
    case N::Sequence:
    case N::WhileLoop:
    case N::WendLoop:
    case N::DoLoop:
    case N::For: return true;
    default: return false;
  }
}

bool standsInBrackets(const FLParseNode& node, std::string_view formula) {
  // A node's place includes its own brackets. In "(a or b)" the "or" starts at the bracket and its
  // left operand one further on, so the bracket is the node's own. In "(a) or b" both start at the
  // same place, so the bracket belongs to the operand.
  return formula.substr(node.start, 1) == "(" && !(node.left && node.left->start == node.start);
}

// "not if a then b else c" ends with a branch that would go on.
bool canBeJoined(const FLParseNode& term, std::string_view formula, Joint joint) {
  const FLParseNode* last = &term;
  // Follows the right edge of the term, as long as the nodes end where the term ends. In "x and (a
  // or b)" the walk stops at the bracketed "or", and the term can be joined. In the example above
  // it goes from "not" to the "if" and answers false.
  while (last && last->end == term.end && !standsInBrackets(*last, formula)) {
    if (bindsWeaker(last->kind, joint)) return false;
    // An operator with one operand has it on the left, as "not" does.
    last = (last->right ? last->right : last->left).get();
  }
  return true;
}

}  // namespace

FLNodePtr ParseSelectionFormula(RDFormulaFieldDefinition& formula) {
  RDReportFormulaInterface* host = formulaHostOf(formula);
  FLNodePtr tree;
  // Parse answers true on an error.
  if (!host || FLFormulaObject(*host).Parse(formula, tree)) return nullptr;
  return tree;
}

void SimplifySelectionTree(FLNodePtr& tree, RDFormulaFieldDefinition& formula) {
  RDReportFormulaInterface* host = formulaHostOf(formula);
  if (!host) return;
  FLWalkTree(
      tree, [](FLNodePtr&) { return FLWalk::Children; },
      [&](FLNodePtr& slot) {
        simplifyNode(slot, *host, formula);
        return true;
      });
}

std::vector<const FLParseNode*> CollectAndTerms(const FLParseNode* tree) {
  return collectTerms(tree, N::And);
}

std::vector<const FLParseNode*> CollectOrTerms(const FLParseNode* tree) {
  return collectTerms(tree, N::Or);
}

std::vector<FLField*> FieldsNamedIn(const FLParseNode& term) {
  std::vector<FLField*> fields;
  std::unordered_set<FLField*> met;
  visitNodes(&term, [&](const FLParseNode& node) {
    // Fields are the same if they are the same object. The set keeps repeats out, the vector keeps
    // the order.
    if (node.is(N::Field) && met.insert(&node.field()).second) fields.push_back(&node.field());
    return true;
  });
  return fields;
}

SplitTerms SplitTermsByField(const FLParseNode* tree, const RDFieldDefinition& field) {
  SplitTerms split;
  for (const FLParseNode* term : CollectAndTerms(tree)) {
    const std::vector<FLField*> named = FieldsNamedIn(*term);
    const bool isOfField = std::ranges::find(named, &field) != named.end();
    (isOfField ? split.ofField : split.others).push_back(term);
    // For the field A, "A > 3 and A < {?Max} and B = 1" gives two terms of A and one other, and
    // stays independent. "A > B" is also a term of A, but B is no parameter, so it clears the
    // flag.
    if (isOfField && !std::ranges::all_of(named, [&](const FLField* one) {
          return one == &field || one->IsPromptingVarField();
        }))
      split.independent = false;
  }
  return split;
}

bool HasStatements(const FLParseNode* tree) {
  // The visit stops with false at the first statement, hence the negation. A null tree has none.
  return !visitNodes(tree, [](const FLParseNode& node) {
    switch (node.kind) {
      case N::Sequence:
      case N::Assign:
      case N::AssignElement:
      case N::ReDim:
      case N::ReDimPreserve: return false;
      default: return true;
    }
  });
}

std::string_view textOf(const FLParseNode& term, std::string_view formula) {
  // `end` is the place just after the last character.
  return formula.substr(term.start, term.end - term.start);
}

std::string JoinableText(const FLParseNode& term, std::string_view formula, Joint joint) {
  const std::string text(textOf(term, formula));
  return canBeJoined(term, formula, joint) ? text : "(" + text + ")";
}

void AppendTerm(std::string& text, std::string_view term, Joint joint) {
  // The first term gets no joint before it. Brackets are the caller's concern, for instance by way
  // of JoinableText.
  if (!text.empty()) text += joint == Joint::And ? " and\r\n" : " or\r\n";
  text += term;
}

std::string JoinTermTexts(std::string_view formula, const std::vector<const FLParseNode*>& terms,
                          Joint joint) {
  // A single term has no neighbour and needs no brackets. With two, "a or b" and "c" become "(a or
  // b) and", a line break, and "c". No terms give an empty text.
  if (terms.size() == 1) return std::string(textOf(*terms[0], formula));
  std::string joined;
  for (const FLParseNode* term : terms) AppendTerm(joined, JoinableText(*term, formula, joint), joint);
  return joined;
}

}  // namespace vr
