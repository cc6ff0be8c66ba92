// The Vantrel syntax. Everything has a value; that of a formula is its last statement's.
//
//   statements    statement {; statement}, of which any may be empty
//   statement     do statement while e  |  while e do statement  |  exit while  |  exit for  |  e
//                 for variable := sum to sum [step sum] do statement
//   primary       ( statements )  |  literal  |  field  |  function [( list )]  |  "[" list "]"
//                 variable ["[" e "]"] [:= e]  |  redim [preserve] variable "[" e "]"
//                 if e then statement [else statement]
//                 select e {case list : statement} [default : statement]
//                 [shared | global | local] type [range] [array] name [:= e]
#pragma once
#include "formula/parse/parser.h"

namespace vr {

class FLVantrelSyntaxParser final : public FLParser {
 public:
  explicit FLVantrelSyntaxParser(FLFormulaInterface& host) : FLParser(host, FLSyntax::Vantrel) {}

 private:
  FLNodePtr ParseText() override { return ParseStatements(); }
  FLNodePtr ParsePrimary() override;
  FLNodePtr ParsePostfix(FLNodePtr primary) override;

  FLNodePtr ParseStatements();
  FLNodePtr ParseStatement();
  FLNodePtr requiredStatement() { return required(ParseStatement()); }
  FLNodePtr parseDo();
  FLNodePtr ParseWhile();
  FLNodePtr ParseFor();
  FLNodePtr ParseExit() { return parseExit(FLNodeKind::While, "while"); }

  FLNodePtr parseVariableUse();
  FLNodePtr parseArray();
  FLNodePtr parseIf();
  FLNodePtr parseSelect();
  FLNodePtr parseReDim();
  FLNodePtr ParseDeclaration();
};

}  // namespace vr
