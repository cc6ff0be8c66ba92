// The Basic syntax. The value of a formula is what its statements leave in the variable Formula.
//
//   lines       statements, of which any may be empty, with line ends (|) or colons between them
//   statement   [Let] variable [( e )] = e           [Call] function [( list )]           Rem ...
//               Dim, Local, Global or Shared  name [( [e] )] [As type [Range]] {, ...}
//               ReDim [Preserve] variable ( e ) {, ...}                                   Exit Do, Exit For
//               If e Then statements [Else statements], all on one line
//               If e Then | lines {ElseIf e Then | lines} [Else | lines] End If
//               Do While e | lines Loop              Do | lines Loop While e              also with Until
//               While e | lines Wend
//               For variable = sum To sum [Step sum] | lines Next [variable]
//               Select Case e | {Case list | lines} [Case Else | lines] End Select
//   primary     ( e ), literal, field, variable, function [( list )]
#pragma once
#include "formula/parse/parser.h"

namespace vr {

class FLBasicSyntaxParser final : public FLParser {
 public:
  explicit FLBasicSyntaxParser(FLFormulaInterface& host);

 private:
  FLNodePtr ParseText() override;
  FLNodePtr ParsePrimary() override;
  FLNodePtr ParsePostfix(FLNodePtr primary) override;

  FLNodePtr ParseStatements(bool singleLine = false);
  FLNodePtr ParseStatement();
  FLNodePtr parseBlock();
  FLNodePtr branchOf(FLNodePtr statements) const;

  FLNodePtr parseCall();
  FLNodePtr parseAssignment();
  FLNodePtr ParseDeclaration();
  FLNodePtr parseDeclarator(FLScope, uint32_t start);
  FLNodePtr parseReDim();
  FLNodePtr parseItems(uint32_t start, auto parseItem);

  FLNodePtr parseIf();
  Branch parseIfHead();
  FLNodePtr parseSelect();

  FLNodePtr parseDo();
  FLNodePtr parseLoopCondition();
  FLNodePtr ParseWhile();
  FLNodePtr ParseFor();
  FLNodePtr ParseExit() { return parseExit(FLNodeKind::Do, "Do"); }
};

}  // namespace vr
