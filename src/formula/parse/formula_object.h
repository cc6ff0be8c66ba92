// Turns texts into trees. An error is the thread's current one, with its place; the tree is then unfinished.
#pragma once
#include "formula/parse/node.h"

namespace vr {

class FLFormulaObject {
 public:
  explicit FLFormulaObject(FLFormulaInterface& host) : host_(host) {}
  ErrorCode Parse(FLFormula&, FLNodePtr& tree);   // in its syntax; no statement gives no tree
  static std::string BuildKeywordList(FLSyntax);  // all words, with blanks between, for an editor's colours

 private:
  FLFormulaInterface& host_;
};

// For texts that name a field: a literal, a field, or a function of such, as in Sum({orders.net}).
class FLCallFormulaObject {
 public:
  explicit FLCallFormulaObject(FLFormulaInterface& host) : host_(host) {}
  ErrorCode Parse(std::string_view text, FLNodePtr& tree);

 private:
  FLFormulaInterface& host_;
};

}  // namespace vr
