// Reads a field that describes itself, as on the clipboard: the report that reads has other lists than the
// one that wrote. A description is the field's kind, then, in an archive's words and texts:
//
//   database        table, name
//   formula         name, text, syntax, kind, format attribute, uses alerts, assigns shared variables
//   summary         operands, whether it is the report's
//   special         type
//   group name      whose group, number
//   parameter       see ParameterDescription
//   dimension       optional name, the cube
//   generation      level, the dimension's description
//   grid summary    nothing
//   running total   operands, name, evaluate condition, reset condition
//   SQL expression  name, text
//
//   operands        operation, lacks a field, [description], has a second, [[level], description], N,
//                   hierarchical                                     only percentages have the level
//   condition       kind, then: nothing | description | group number from 1 | description of a formula
#include "report/fields/field_descriptions.h"

#include "framework/objects/record_form.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/parameter_field.h"
#include "report/fields/running_total.h"
#include "report/fields/special_fields.h"

namespace vr {
namespace {

constexpr int kDeepestNesting = 32;  // real ones have three levels; forged ones must not fill the stack

// The cast gives null for a field of another kind, so only a formula of an anonymous kind counts
// as unnamed.
bool isNamed(const RDFieldDefinition& field) {
  auto* formula = dynamic_cast<const RDFormulaFieldDefinition*>(&field);
  return !formula || !isAnonymousFormulaKind(formula->GetFormulaKind());
}

// The report's own field that is described. Null: there is none yet, and the name is free for it.
template <class Find, class Says>
auto findNamed(std::string& name, Find find, const RDFieldManagerInterface& fields, Says saysTheSame)
    -> std::invoke_result_t<Find, const RDFieldManagerInterface&, std::string_view> {
  // The caller's name is changed in place, so that a field made afterwards gets the free one. The
  // base is kept apart because the numbers replace each other: if other fields have "Net" and "Net
  // 2", the next try is "Net 3", not "Net 2 3".
  const std::string wanted = name;
  for (int n = 2;; ++n) {
    auto* found = std::invoke(find, fields, name);
    if (!found || !isNamed(*found)) return nullptr;
    // Unless a ForeignFields lives, the name alone decides, even if the field's content differs
    // from the description.
    if (!ForeignFields::AreRead() || saysTheSame(*found)) return found;
    name = wanted + " " + std::to_string(n);
  }
}

// What neither the user nor the report's pages can tell does not count.
bool sayTheSame(ParameterSettings one, ParameterSettings other) {
  // Both settings came in by value, so clearing these parts leaves the fields' own settings alone.
  for (ParameterSettings* settings : {&one, &other}) {
    settings->creationName.clear();
    settings->optionWord = settings->optionFlag = 0;
  }
  return one == other;
}

// Formulas are compared by text and syntax, not by identity: readFormula makes a new one for each
// anonymous description, so even equal conditions would differ.
bool sayTheSame(const RDRunningTotalCondition& one, const RDRunningTotalCondition& other) {
  const RDFormulaFieldDefinition *formula = one.GetConditionFormula(), *second = other.GetConditionFormula();
  return one.GetConditionKind() == other.GetConditionKind() &&
         one.GetConditionField() == other.GetConditionField() && one.GetGroupArea() == other.GetGroupArea() &&
         !formula == !second &&
         (!formula || (formula->GetFormulaText() == second->GetFormulaText() &&
                       formula->GetSyntax() == second->GetSyntax()));
}

// Reads one field from the archive's current position; a nested description gets a reader of its
// own that shares the archive. The order of the take calls is the format itself: a value left out
// or read twice would shift all that follow.
class DescriptionReader {
 public:
  DescriptionReader(RDFieldManager& fields, QMArchive& archive, RDAreaPair* pair,
                    PercentageBase base = PercentageBase::Outside, int depth = 0)
      : fields_(fields), archive_(archive), sink_(archive), pair_(pair), base_(base), depth_(depth) {}
  ErrorCode Read(RDFieldDefinition*&);
  ErrorCode ReadCondition(Ref<RDRunningTotalCondition>&);

 private:
  // The fields in it are held: reading on may compile formulas, whose end would take an unused summary along.
  struct Operands : SummaryOperands {
    FieldReference holdField{nullptr, CountedAs::Hold}, holdSecond{nullptr, CountedAs::Hold};
  };

  // Texts, and numbers of 16 bits.
  ErrorCode take(auto&... values) {
    // The comma fold runs from left to right, so the arguments are read in the order written.
    // After the first error the rest are skipped and keep their values.
    ErrorCode e;
    ((e = e ? e : TransferValue(sink_, values, As::Short)), ...);
    return e;
  }
  ErrorCode readNested(RDAreaPair*, RDFieldDefinition*&);
  ErrorCode readOperands(Operands&);
  RDAreaPair* percentageBase(uint16_t level) const;

  // Gives a reader of one field class the signature that the table in Read needs, since a member
  // function that takes a T*& cannot stand in for one that takes an RDFieldDefinition*&.
  template <class T, ErrorCode (DescriptionReader::*read)(T*&)>
  ErrorCode readAs(RDFieldDefinition*& field) {
    T* found = nullptr;
    if (auto e = (this->*read)(found)) return e;
    field = found;
    return 0;
  }
  ErrorCode readDatabaseField(RDDatabaseFieldDefinition*&);
  ErrorCode readFormula(RDFormulaFieldDefinition*&);
  ErrorCode readSummary(RDSummaryFieldDefinition*&);
  ErrorCode readSpecialField(RDSpecialVarFieldDefinition*&);
  ErrorCode readGroupName(RDGroupNameFieldDefinition*&);
  ErrorCode readParameter(RDPromptingVarFieldDefinition*&);
  ErrorCode readDimension(RDFieldDefinition*&);
  ErrorCode readGeneration(RDFieldDefinition*&);
  ErrorCode readGridSummary(RDFieldDefinition*& field) { return fields_.GetGridSummaryField(field); }
  ErrorCode readRunningTotal(RDRunningTotalFieldDefinition*&);
  ErrorCode readSQLExpression(RDSQLExpressionFieldDefinition*&);

  RDFieldManager& fields_;
  QMArchive& archive_;
  FieldSink sink_;
  RDAreaPair* pair_;  // that summaries belong to
  PercentageBase base_;
  int depth_;
};

ErrorCode DescriptionReader::Read(RDFieldDefinition*& field) {
  using Self = DescriptionReader;
  // The kind from the archive is the index, so the rows must stand in the order of FieldKind: 2 is
  // Summary, 9 is RunningTotal. The assertion below checks their number, not their order.
  static constexpr ErrorCode (Self::*kReaders[])(RDFieldDefinition*&) = {
      // by kind
      &Self::readAs<RDDatabaseFieldDefinition, &Self::readDatabaseField>,
      &Self::readAs<RDFormulaFieldDefinition, &Self::readFormula>,
      &Self::readAs<RDSummaryFieldDefinition, &Self::readSummary>,
      &Self::readAs<RDSpecialVarFieldDefinition, &Self::readSpecialField>,
      &Self::readAs<RDGroupNameFieldDefinition, &Self::readGroupName>,
      &Self::readAs<RDPromptingVarFieldDefinition, &Self::readParameter>,
      &Self::readDimension,
      &Self::readGeneration,
      &Self::readGridSummary,
      &Self::readAs<RDRunningTotalFieldDefinition, &Self::readRunningTotal>,
      &Self::readAs<RDSQLExpressionFieldDefinition, &Self::readSQLExpression>,
  };
  static_assert(std::size(kReaders) == kFieldKindCount);
  field = nullptr;
  // Later steps such as readDimension and percentageBase use the report without asking again. The
  // outermost description has depth 0, so 33 may lie within one another.
  if (archive_.IsStoring() || !fields_.GetReportDefinition() || depth_ > kDeepestNesting)
    return QMSetError(error::notSupported);
  uint16_t kind = 0;
  if (auto e = take(kind)) return e;
  // FieldKind::None, which is -1, would read as 65535 here and is refused like any number above
  // 10.
  if (kind >= kFieldKindCount) return QMSetError(error::notImplemented);
  const auto read = kReaders[kind];
  return (this->*read)(field);
}

ErrorCode DescriptionReader::readNested(RDAreaPair* pair, RDFieldDefinition*& field) {
  // The new reader goes on where this one stands in the archive. The base goes along; the caller
  // chooses the pair.
  return DescriptionReader(fields_, archive_, pair, base_, depth_ + 1).Read(field);
}

ErrorCode DescriptionReader::readDatabaseField(RDDatabaseFieldDefinition*& field) {
  std::string table, name;
  if (auto e = take(table, name)) return e;
  // The archive has the table first, but the manager takes the name first. Both are strings, so a
  // swap would compile.
  return fields_.GetDatabaseField(name, table, field);
}

ErrorCode DescriptionReader::readFormula(RDFormulaFieldDefinition*& formula) {
  std::string name, text;
  FLSyntax syntax{};
  FormulaRole role;
  bool usesAlerts = false, assignsShared = false;
  // Everything is taken before the search, so that the archive stands behind the description even
  // if the report's own formula is the answer.
  if (auto e = take(name, text, syntax, role.kind, role.formatAttribute, usesAlerts, assignsShared)) return e;
  // Anonymous formulas are not looked up: each description makes a new one, which readRunningTotal
  // may have to remove again.
  if (!isAnonymousFormulaKind(role.kind)) {
    formula = findNamed(name, &RDFieldManagerInterface::FindFormulaFieldByName, fields_,
                        [&](auto& own) { return own.GetFormulaText() == text && own.GetSyntax() == syntax; });
    if (formula) return 0;
  }
  if (auto e = fields_.AddFormulaField(std::move(name), role, formula)) return e;
  formula->SetFormulaTextAndSyntax(std::move(text), syntax);
  formula->SetAlertProperties(usesAlerts, assignsShared);
  return 0;
}

ErrorCode DescriptionReader::readSpecialField(RDSpecialVarFieldDefinition*& field) {
  VRSpecialVarType type{};
  if (auto e = take(type)) return e;
  return fields_.GetSpecialVarField(type, field);
}

ErrorCode DescriptionReader::readGroupName(RDGroupNameFieldDefinition*& field) {
  GroupOwner owner{};
  uint16_t number = 0;
  if (auto e = take(owner, number)) return e;
  return fields_.GetGroupNameField(owner, number, field);
}

ErrorCode DescriptionReader::readParameter(RDPromptingVarFieldDefinition*& parameter) {
  ParameterDescription read;
  if (auto e = read.Serialize(archive_)) return e;
  const auto find = [](const RDFieldManagerInterface& fields, std::string_view name) {
    return fields.FindParameterFieldByName(name);
  };
  parameter = findNamed(read.name, find, fields_, [&](auto& own) {
    return own.GetValueType() == read.type && sayTheSame(own.settings(), read.settings);
  });
  if (parameter) return 0;
  if (auto e = fields_.AddParameterField(std::move(read.name), read.type, read.settings, parameter)) return e;
  // Only a new parameter gets these; one that was found has returned above with its own. The
  // option word is set although sayTheSame ignores it, so a reused parameter may have another one
  // than the description.
  parameter->SetParameterType(read.settings.parameterType);
  parameter->SetNullAllowed(read.settings.nullAllowed);
  parameter->SetOptionWord(read.settings.optionWord);
  fields_.ResolveParameterLinks();
  return 0;
}

ErrorCode DescriptionReader::readSQLExpression(RDSQLExpressionFieldDefinition*& expression) {
  std::string name, text;
  if (auto e = take(name, text)) return e;
  expression = findNamed(name, &RDFieldManagerInterface::FindSQLExpressionFieldByName, fields_,
                         [&](auto& own) { return own.GetExpressionText() == text; });
  if (expression) return 0;
  // findNamed has shown that no expression has this name, so the text set below replaces none that
  // the report had.
  if (auto e = fields_.GetSQLExpressionField(std::move(name), expression)) return e;
  expression->SetExpressionText(std::move(text));
  return 0;
}

// ---- Cubes

ErrorCode DescriptionReader::readDimension(RDFieldDefinition*& field) {
  std::optional<std::string> name;
  OlapCube* cube = nullptr;
  if (auto e = take(name)) return e;
  if (auto e = fields_.GetReportDefinition()->GetCubeManager().CopyCubeInfo(archive_, cube)) return e;
  return fields_.GetDimensionField(cube, name.value_or(""), field);
}

ErrorCode DescriptionReader::readGeneration(RDFieldDefinition*& field) {
  uint16_t level = 0;
  RDFieldDefinition* dimension = nullptr;
  if (auto e = take(level)) return e;
  if (auto e = readNested(pair_, dimension)) return e;
  if (!dimension->IsOlapDimensionField()) return QMSetError(error::notSupported);
  return fields_.GetGenerationField(*dimension, level, field);
}

// ---- Summaries and running totals

// What is pasted into the details or onto the page totals the whole report, and so does its base.
RDAreaPair* DescriptionReader::percentageBase(uint16_t level) const {
  const RDReportDefinition& report = *fields_.GetReportDefinition();
  // The level of the pair itself: 3 for group 3, and 0, the whole report, for a negative group
  // number. Without a pair it is 65535, so a level that the report has stays as it is.
  const uint16_t own = pair_ ? uint16_t(std::max<int16_t>(pair_->GetGroupNumber(), 0)) : kNoIndex;
  // With own 2 and five groups, a kept level 4 stays 4, though it lies inside. Level 7, which the
  // report lacks, falls under the rule below and becomes 1.
  const bool isAsKept = base_ == PercentageBase::AsKept && level <= report.GetNumberOfGroups();
  // For a percentage in group 3, level 1 stays, while 3 or 5 becomes 2. For one over the whole
  // report, any level becomes 0.
  if (!isAsKept && level >= own) level = own ? own - 1 : 0;
  return level <= report.GetNumberOfGroups() ? report.GetAreaPairForLevel(level) : nullptr;
}

ErrorCode DescriptionReader::readOperands(Operands& operands) {
  bool lacksField = false, hasSecond = false;
  if (auto e = take(operands.operation, lacksField)) return e;
  if (!isSummaryOperation(operands.operation)) return QMSetError(error::notSupported);
  const bool percentage = operands.operation == vrSTDPercentage;

  auto readOperand = [&](RDAreaPair* pair, RDFieldDefinition*& field, FieldReference& hold) -> ErrorCode {
    if (auto e = readNested(pair, field)) return e;
    // The hold must be set before the next description is read, since the field may have no other
    // count yet.
    hold.Set(field);
    if (!percentage) return 0;
    // Both parts of a percentage must be summaries. Their types are brought up to date before the
    // percentage is made from them.
    return field->IsSummaryField() ? field->UpdateValueType() : QMSetError(error::notSupported);
  };
  if (!lacksField)
    if (auto e = readOperand(pair_, operands.field, operands.holdField)) return e;
  if (auto e = take(hasSecond)) return e;
  if (hasSecond) {
    uint16_t level = 0;
    // Only a percentage has the level in the archive. Taking it for another operation would eat
    // the start of the second operand's description.
    if (auto e = percentage ? take(level) : 0) return e;
    if (auto e =
            readOperand(percentage ? percentageBase(level) : nullptr, operands.second, operands.holdSecond))
      return e;
  }
  return take(operands.parameter, operands.hierarchical);
}

ErrorCode DescriptionReader::readSummary(RDSummaryFieldDefinition*& summary) {
  Operands operands;
  // The value is dropped but has to be taken: if this summary is part of a percentage, the archive
  // goes on with the rest of the percentage.
  bool wasOfReport = false;
  if (auto e = readOperands(operands)) return e;
  if (auto e = take(wasOfReport)) return e;  // What counts is where the summary goes (pair_).
  return fields_.GetGroupSummaryField(pair_, operands, summary);
}

// The result is set only on success. A kind other than the three below has nothing after it in the
// archive.
ErrorCode DescriptionReader::ReadCondition(Ref<RDRunningTotalCondition>& result) {
  VRRunningTotalCondition kind{};
  if (auto e = take(kind)) return e;
  auto condition = makeRef<RDRunningTotalCondition>(kind);
  RDFieldDefinition* field = nullptr;
  if (kind == vrRTEvalOnChangeOfField) {
    if (auto e = readNested(nullptr, field)) return e;
    condition->SetConditionField(field);
  } else if (kind == vrRTEvalOnChangeOfGroup) {
    uint16_t number = 0;
    if (auto e = take(number)) return e;
    // The number counts from 1 and the report's groups from 0, so 1 asks for group 0.
    // ReadConditionArchive comes here without the check in Read, hence the test for a report.
    if (const RDReportDefinition* report = fields_.GetReportDefinition())
      condition->SetGroupArea(report->GetGroupAreaPair(number - 1));
    // A report that lacks the group takes the total as if the group had been deleted.
    if (!condition->GetGroupArea()) condition->SetConditionKind(vrRTEvalNoCondition);
  } else if (kind == vrRTEvalOnFormula) {
    if (auto e = readNested(nullptr, field)) return e;
    // The nested description can be of any kind, and the static cast below is valid only for a
    // formula.
    if (!field->IsFormulaField()) return QMSetError(error::notSupported);
    condition->SetConditionFormula(static_cast<RDFormulaFieldDefinition*>(field));
  }
  result = std::move(condition);
  return 0;
}

ErrorCode DescriptionReader::readRunningTotal(RDRunningTotalFieldDefinition*& total) {
  Operands operands;
  std::string name;
  Ref<RDRunningTotalCondition> evaluate, reset;
  if (auto e = readOperands(operands)) return e;
  if (auto e = take(name)) return e;
  if (auto e = ReadCondition(evaluate)) return e;
  if (auto e = ReadCondition(reset)) return e;
  // The archive has this value for running totals too. It is reset before the comparison below,
  // where it could make equal totals differ.
  operands.hierarchical = vrHierarchicalSummaryNone;

  // These references count for nothing, or the loop below would find each formula in use. They
  // become null if a formula is deleted, which the loop tests first.
  const FormulaReference formulas[] = {
      FormulaReference(nullptr, evaluate->GetConditionFormula(), CountedAs::Nothing),
      FormulaReference(nullptr, reset->GetConditionFormula(), CountedAs::Nothing)};
  total = findNamed(name, &RDFieldManagerInterface::FindRunningTotalFieldByName, fields_, [&](auto& own) {
    return own.GetOperands() == operands && sayTheSame(own.GetEvaluateCondition(), *evaluate) &&
           sayTheSame(own.GetResetCondition(), *reset);
  });
  if (!total)
    if (auto e = fields_.GetRunningTotalField(operands, std::move(name), evaluate, reset, total)) return e;
  // A running total that was there keeps its conditions. No purge would ever take the formulas of these.
  evaluate = reset = nullptr;
  // A formula that something still counts stays. Of the others only the anonymous go; a named one
  // may have been in the report before and is left even if unused.
  for (const FormulaReference& formula : formulas)
    if (formula && !formula->IsUsedOrHeld() && isAnonymousFormulaKind(formula->GetFormulaKind()))
      fields_.RemoveField(*formula);
  return 0;
}

}  // namespace

// The field's summaries total the pair of areas that the section belongs to. Without a section
// there is no pair, and a percentage's base follows PercentageBase::Outside.
ErrorCode RDFieldManager::ReadEmbeddedField(QMArchive& archive, RDFieldDefinition*& field,
                                            RDSection* section) {
  return DescriptionReader(*this, archive, section ? section->GetAreaPair() : nullptr).Read(field);
}

ErrorCode ReadSummaryOfPair(RDFieldManager& fields, QMArchive& archive, RDAreaPair& pair, PercentageBase base,
                            RDFieldDefinition*& field) {
  return DescriptionReader(fields, archive, &pair, base).Read(field);
}

// A condition has no field kind in front, so this goes past Read and its checks. Fields nested in
// the condition still pass them.
ErrorCode RDFieldManager::ReadConditionArchive(Ref<RDRunningTotalCondition>& condition, QMArchive& archive) {
  return DescriptionReader(*this, archive, nullptr).ReadCondition(condition);
}

}  // namespace vr
