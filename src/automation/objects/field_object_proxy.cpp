#include "automation/objects/field_object_proxy.h"

#include "automation/fields/field_proxy.h"
#include "automation/objects/line_spacing.h"
#include "framework/base/calendar.h"
#include "platform/base/enum_value.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"
#include "report/fields/whole_numbers.h"
#include "report/formats/default_formats.h"

namespace vr {
namespace {

// Handlers do this for each record, so the formula that it ends is not duplicated first.
RDFontColour recoloured(const RDFontColour& look, Color colour) {
  RDFontColour changed(look.GetFont(), colour);
  for (FontAttribute kept : {FontAttribute::Size, FontAttribute::Strikeout, FontAttribute::Underline,
                             FontAttribute::Style, FontAttribute::Face})
    changed.SetFormula(kept, RDFormulaFieldDefinition::Duplicate(look.GetFormula(kept)));
  return changed;
}

}  // namespace

// ---- The field

RDFieldDefinitionProxy* RDFieldObjectProxy::fieldProxy() const {
  RDFieldDefinition* field = object().GetFieldDefinition();
  return field ? dynamic_cast<RDFieldDefinitionProxy*>(field->GetProxy()) : nullptr;
}

Result<Variant> RDFieldObjectProxy::Value() const {
  return fieldProxy() ? fieldProxy()->Value() : Variant();
}
Result<Variant> RDFieldObjectProxy::PreviousValue() const {
  return fieldProxy() ? fieldProxy()->PreviousValue() : Variant();
}
Result<Variant> RDFieldObjectProxy::NextValue() const {
  return fieldProxy() ? fieldProxy()->NextValue() : Variant();
}

// Whatever the report's syntax, a text such as "{Orders.Amount}" is a formula in one of them only.
Status RDFieldObjectProxy::SetUnboundFieldSource(Ready, std::string text) {
  auto* formula = dynamic_cast<RDFormulaFieldDefinition*>(object().GetFieldDefinition());
  if (!formula) return QMSetError(error::fieldNotUnbound);
  const FLSyntax syntax = text.starts_with('{') ? FLSyntax::Vantrel : document()->formulaSyntax;
  RecordChange();
  if (auto e = document()->GetReportDefinition()->SetSelectionFormula(*formula, std::move(text), syntax))
    static_cast<void>(ErrorCodeToHResult(IFieldObject::iid, e));  // It sets the thread's error information.
  return {};
}

// ---- The look

Status RDFieldObjectProxy::SetTextColor(Color colour) {
  const RDFontColour& look = *object().GetFontColour();
  if (look.GetColour() == colour && !look.HasFormula(FontAttribute::Colour)) return {};
  return ApplyTextFormat(recoloured(look, colour));
}

Status RDFieldObjectProxy::applyFont(LogicalFont& font) {
  RDFontColour look = *object().GetFontColour();
  look.SetFont(&font);
  return ApplyTextFormat(look);
}

// ---- Formats whose puts do more than one line can say

Status RDFieldObjectProxy::SetUseSystemDefaults(Ready, bool on) {
  FieldFormatCopy copy(*this);
  if (on)
    RDDefaultFieldFormats::GetInstance().ApplySystemDefaults(copy.whole(),
                                                             formatTypeOf(*object().GetFieldDefinition()));
  copy.whole().common.edit().useSystemDefaults = on;
  return copy.apply(Stays);
}

// A number also gets what it needs to show one, as in the Format Editor.
Status RDFieldObjectProxy::SetCurrencySymbolType(VRCurrencySymbolType type) {
  if (auto s = CurrencySymbolType.put(*this, type)) return s;
  NumberValues shown{.currencyPositionType = CurrencyPositionType.get(*this),
                     .currencySymbol = CurrencySymbol.get(*this)};
  ShowCurrencySymbol(shown, type);
  if (shown.currencyPositionType != CurrencyPositionType.get(*this))
    if (auto s = CurrencyPositionType.put(*this, shown.currencyPositionType)) return s;
  if (shown.currencySymbol == CurrencySymbol.get(*this)) return {};
  return CurrencySymbol.put(*this, shown.currencySymbol);
}

Status RDFieldObjectProxy::SetDateWindowsDefaultType(Ready, VRDateWindowsDefaultType type) {
  if (!isKnownValue(type)) return E_INVALIDARG;
  FieldFormatCopy copy(*this);
  RDDateFieldFormat& date = copy.whole().date;
  if (type == vrNotUsingWindowsDefaults) {
    date.edit().windowsDefaultType = type;
    return copy.apply(Departs);
  }
  const RDDefaultFieldFormats& system = RDDefaultFieldFormats::GetInstance();
  date.SetValues(
      *(type == vrUsingWindowsLongDate ? system.GetSystemLongDateFormat() : system.GetSystemFormat()).date);
  return copy.apply(Stays);
}

Status RDFieldObjectProxy::SetDateCalendarType(VRDateCalendarType type) {
  if (auto s = DateCalendarType.range.check(type)) return s;
  if (type != vrGregorianCalendar && !IsCalendarInstalled(type))
    return QMSetError(error::calendarNotSupported);
  return DateCalendarType.put(*this, type);
}

double RDFieldObjectProxy::LineSpacing() const {
  return shownLineSpacing(object().GetFieldFormat()->string->lineSpacing, LineSpacingType());
}

Status RDFieldObjectProxy::SetLineSpacing(double spacing, VRLineSpacingType type) {
  const Result<int32_t> stored = storedLineSpacing(spacing, type);
  if (stored.status) return stored.status;
  FieldFormatCopy copy(*this);
  const Text& before = *copy.whole().string;
  if (before.lineSpacing == stored.value && before.lineSpacingType == type) return {};
  Text& text = copy.whole().string.edit();
  text.lineSpacing = stored.value;
  text.lineSpacingType = type;
  return copy.apply(Stays);
}

}  // namespace vr
