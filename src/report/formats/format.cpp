/*
 * Keeps the formulas that belong to a format's attributes, and stores, copies and evaluates them
 * for the format classes built on it. They sit in one vector sorted by pass and attribute; copying
 * and loading both insert through setFormula, which keeps that order. The stored forms hold no
 * attribute numbers, only a sequence of places, so writing and reading must use matching
 * FormulaOrders. Evaluation hands a default to the formula and brings the answer back in the units
 * that the attribute tables use.
 */
#include "report/formats/format.h"

#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"

namespace vr {

// ---- The formulas

RDFormulaFieldDefinition* RDFormatOptionsBase::formula(uint8_t attribute, Pass pass) const {
  for (const AttributeFormula& one : formulas_)
    if (one.attribute == attribute && one.pass == pass) return one.formula.get();
  return nullptr;
}

void RDFormatOptionsBase::setFormula(uint8_t attribute, Pass pass, RDFormulaFieldDefinition* formula) {
  // Orders by the pair, so a conditional formula (0, 1) stands before a highlighting one (1, 0). A
  // null formula removes the entry, or does nothing where there is none.
  auto place = std::ranges::lower_bound(formulas_, std::pair(pass, attribute), {},
                                        [](auto& one) { return std::pair(one.pass, one.attribute); });
  const bool there = place != formulas_.end() && place->pass == pass && place->attribute == attribute;
  if (there && formula)
    place->formula.Set(formula);
  else if (there)
    formulas_.erase(place);
  else if (formula)
    formulas_.insert(place, {pass, attribute, FormulaReference(nullptr, formula)});
}

void RDFormatOptionsBase::copyFormula(uint8_t attribute, const RDFormatOptionsBase& from) {
  setFormula(attribute, Pass::Conditional,
             RDFormulaFieldDefinition::Duplicate(from.formula(attribute, Pass::Conditional)));
}

void RDFormatOptionsBase::copyFormulas(const RDFormatOptionsBase& from) {
  for (const AttributeFormula& one : from.formulas_)
    if (one.pass == Pass::Conditional) copyFormula(one.attribute, from);
}

RDFormatOptionsBase& RDFormatOptionsBase::operator=(const RDFormatOptionsBase& other) {
  if (this == &other) return *this;
  copyFormulas(other);  // first, so that fields that both rest on stay in use
  // Drops the conditional formulas that the other lacks; copying has only replaced or added.
  std::erase_if(formulas_, [&](auto& one) {
    return one.pass == Pass::Conditional && !other.formula(one.attribute, one.pass);
  });
  return *this;
}

void RDFormatOptionsBase::RemoveFormulas() {
  formulas_.clear();
}

void RDFormatOptionsBase::ClearHighlightFormulas() {
  std::erase_if(formulas_, [](auto& one) { return one.pass == Pass::Highlight; });
}

bool RDFormatOptionsBase::hasText(const RDFormulaFieldDefinition* formula) {
  return formula && formula->HasText();
}

bool RDFormatOptionsBase::hasText(const AttributeFormula& one) {
  return hasText(one.formula.get());
}

bool RDFormatOptionsBase::anyFormulaHasText() const {
  return std::ranges::any_of(formulas_, [](auto& one) { return hasText(one); });
}

void RDFormatOptionsBase::GetUsedFields(FieldCollector& fields, FieldWalk walk) const {
  for (const AttributeFormula& one : formulas_) one.formula.EnumerateFields(fields, walk);
}

// Goes on after a failure, so that one bad formula does not keep the rest from their step, and at
// the end makes the last failure current again.
template <class Step>
ErrorCode RDFormatOptionsBase::lastFailureOf(Step step) {
  QMErrorInfoPtr last;
  for (AttributeFormula& one : formulas_)
    if (one.pass == Pass::Conditional && one.formula)
      if (auto e = step(*one.formula)) last = QMMakeCurrentError(e);
  return last ? QMSetCurrentError(last) : 0;
}

ErrorCode RDFormatOptionsBase::SetCurrentFieldValueSource(RDFieldDefinition* shown) {
  return lastFailureOf(
      [&](RDFormulaFieldDefinition& formula) { return formula.SetCurrentFieldValueSource(shown); });
}

ErrorCode RDFormatOptionsBase::SetOwnerObject(RDReportObject* owner) {
  return lastFailureOf([&](RDFormulaFieldDefinition& formula) { return formula.SetOwnerObject(owner); });
}

// The range picks the kind of value: text needs the string alternative, the rest the double, or
// std::get throws. A failed evaluation leaves a number as it came.
ErrorCode RDFormatOptionsBase::evaluate(const AttributeFormula& one, const FormulaContext& given,
                                        ResultRange range, AttributeValue& value) {
  FormulaContext context = given;
  if (one.pass == Pass::Highlight) context.grid = nullptr;  // Its conditions ask only for the shown value.
  RDFormulaFieldDefinition& formula = *one.formula;
  if (range.kind == ResultRange::Text) {
    std::string& text = std::get<std::string>(value);
    return formula.EvaluateToString(context, FLRunValue::String(text), text);
  }
  double& number = std::get<double>(value);
  if (range.kind == ResultRange::Flag) {
    bool flag = false;
    if (auto e = formula.EvaluateToBoolean(context, FLRunValue::Boolean(number != 0), flag)) return e;
    number = flag;
  } else if (range.kind == ResultRange::Whole) {
    int64_t whole = 0;
    // The default goes in scaled, but the whole answer comes back unscaled. A double holds each
    // 32-bit number exactly.
    const FLRunValue byDefault = FLRunValue::Number(number * kNumberScale);
    if (auto e = formula.EvaluateToWhole(context, byDefault, range.lowest, range.highest, whole)) return e;
    number = double(whole);
  } else {
    // Here both ways are scaled: 10.5 goes in as 10.5 times kNumberScale, and the answer is
    // divided by it.
    double scaled = 0;
    if (auto e = formula.EvaluateToNumber(context, FLRunValue::Number(number * kNumberScale), scaled))
      return e;
    number = scaled / kNumberScale;
  }
  return 0;
}

// ---- Stored forms

RDFormulaFieldDefinition* RDFormatOptionsBase::storedFormula(uint8_t attribute) const {
  return attribute == FormulaOrder::kDropped ? nullptr : formula(attribute, Pass::Conditional);
}

// A dropped place has been read by now and is discarded. Null removes the held formula. Only a
// formula still called kUnnamedFormula gets a name.
void RDFormatOptionsBase::takeStoredFormula(uint8_t attribute, RDFormulaFieldDefinition* formula,
                                            NameOfAttribute nameOf, bool archived) {
  if (attribute == FormulaOrder::kDropped) return;
  setFormula(attribute, Pass::Conditional, formula);
  if (!formula || !nameOf || formula->GetName() != kUnnamedFormula) return;
  if (std::string name = nameOf(attribute, archived); !name.empty()) formula->SetName(std::move(name));
}

// Attributes without a formula are written as empty references, which keeps the places of those
// after them.
ErrorCode RDFormatOptionsBase::saveFormulas(QMTSLVStream& stream, const FormulaOrder& order) const {
  RDFieldManager* fields = fieldManagerOf(stream);
  if (!fields) return QMSetError(error::notSupported);
  for (uint8_t attribute : std::span(order.attributes).first(order.count))
    if (auto e = fields->SaveFieldReferenceTSLV(storedFormula(attribute), stream)) return e;
  return 0;
}

ErrorCode RDFormatOptionsBase::loadFormulas(QMTSLVStream& stream, const FormulaOrder& order,
                                            NameOfAttribute nameOf) {
  RDFieldManager* fields = fieldManagerOf(stream);
  if (!fields) return QMSetError(error::notSupported);
  for (uint8_t i = 0; i < order.count; ++i) {
    RDFieldDefinition* field = nullptr;
    // With six places of which five are later, the first is read in any case and the others only
    // while the record has bytes. What is missing counts as null.
    if (i < order.count - order.later || stream.BytesLeftInRecord())
      if (auto e = fields->LoadFieldReferenceTSLV(field, stream)) return e;
    // A null must still reach takeStoredFormula when formulas are held, since it removes the old
    // one.
    if (!field && formulas_.empty()) continue;
    auto* formula = dynamic_cast<RDFormulaFieldDefinition*>(field);
    // The reference may lead to a field of another kind, which cannot serve here.
    if (field && !formula) return QMSetError(error::unsupportedVersion);
    takeStoredFormula(order.attributes[i], formula, nameOf, false);
  }
  return 0;
}

ErrorCode RDFormatOptionsBase::readArchivedFormulas(QMArchive& archive, const FormulaOrder& order,
                                                    bool described, NameOfAttribute nameOf) {
  // May be null here: only described formulas need it.
  RDFieldManager* fields = fieldManagerOf(archive);
  uint16_t version = kArchiveVersion;
  if (auto e =
          archive.ReadVersion({kArchiveVersion, uint16_t(kArchiveVersion + (order.later > 0))}, &version))
    return e;
  // Version 1280 lacks the later places, so six with five later ones leave one to read.
  const uint8_t count = version == kArchiveVersion ? order.count - order.later : order.count;
  for (uint8_t attribute : std::span(order.attributes).first(count)) {
    FormulaReference read;
    if (!described) {
      if (auto e = readArchivedFormula(archive, read)) return e;
    } else if (auto e = fields ? RDFormulaFieldDefinition::ReadConditionFormula(archive, *fields, read)
                               : QMSetError(error::notSupported)) {
      return e;
    }
    takeStoredFormula(attribute, read.get(), nameOf, true);
  }
  return 0;
}

// No version or count is written, so readDescribedFormulas must be given the same order.
ErrorCode RDFormatOptionsBase::writeDescribedFormulas(QMArchive& archive, const FormulaOrder& order) const {
  for (uint8_t attribute : std::span(order.attributes).first(order.count))
    if (auto e = RDFormulaFieldDefinition::SerializeConditionFormula(archive, storedFormula(attribute)))
      return e;
  return 0;
}

// Formulas keep the names they were read with, as no nameOf is passed on.
ErrorCode RDFormatOptionsBase::readDescribedFormulas(QMArchive& archive, const FormulaOrder& order,
                                                     RDReportDefinition& report) {
  for (uint8_t attribute : std::span(order.attributes).first(order.count)) {
    FormulaReference read;
    if (auto e = RDFormulaFieldDefinition::ReadConditionFormula(archive, report.GetFieldManager(), read))
      return e;
    takeStoredFormula(attribute, read.get(), nullptr, false);
  }
  return 0;
}

ErrorCode readArchivedFormula(QMArchive& archive, FormulaReference& formula) {
  RDFieldDefinition* field = nullptr;
  if (auto e = RDFieldDefinition::ReadArchived(archive, field)) return e;
  // A null object is a success with an empty reference; a field of another kind becomes null in
  // the cast and gives an error.
  formula.Set(dynamic_cast<RDFormulaFieldDefinition*>(field));
  return field && !formula ? QMSetError(error::notSupported) : 0;
}

}  // namespace vr
