/*
 * Describes in constant tables how the values and formulas of an object's format are laid out in
 * records, archives, slots and formatted pages. One list of steps serves the first three, with
 * options for what differs between them; pages have a shorter list of their own. The generic
 * format code gets everything through formatTable(), so a change to the order of steps or formulas
 * changes what is stored.
 */
#include "report/objects/object_format.h"

namespace vr {
namespace {

using V = RDReportObjectFormatInstance;
using enum ObjectAttribute;

constexpr int kVerticalAlignment = 6;  // always the top; its formula is never set
// Fills the third of the nine formula places, for which ObjectAttribute has no enumerator.
constexpr auto kVerticalFormula = ObjectAttribute(FormulaOrder::kDropped);
constexpr uint16_t kArchiveWithToolTip = kArchiveVersion + 1;

// The rows follow the order of ObjectAttribute. The inverted ones belong to values that hold the
// opposite of their attribute: shown against Suppress, notClosedAtPageBreak against
// CloseAtPageBreak.
constexpr Attribute<V> kAttributes[] = {
    invertedAttribute<&V::shown>(FormulaName::ObjectVisibility),
    attribute<&V::horAlignment>(FormulaName::HorAlignment, wholeResult(0, 8)),
    attribute<&V::keepTogether>(FormulaName::KeepObjectTogether, kFlagResult),
    invertedAttribute<&V::notClosedAtPageBreak>(FormulaName::SplitAdornment),
    attribute<&V::canGrow>(FormulaName::Expand, kFlagResult),
    attribute<&V::toolTipText>(FormulaName::ToolTipText, kTextResult),
    attribute<&V::hyperlink>(FormulaName::Hyperlink, kTextResult),
    attribute<&V::rotation>(FormulaName::Rotation, kNumberResult),
};

constexpr size_t kArchivedSteps = 7;  // Archives end with the tool tip's text.
// The steps that all stored forms have, as far as the forms go.
constexpr std::array<Step<V>, 9> steps(StepOptions toolTip, StepOptions hyperlink, StepOptions rotation) {
  return {
      field<&V::shown>(As::Short),
      field<&V::horAlignment>(As::Compact),
      constant<kVerticalAlignment>(As::Compact),
      field<&V::keepTogether>(As::Short),
      field<&V::notClosedAtPageBreak>(As::Short),
      field<&V::canGrow>(As::Short),
      field<&V::toolTipText>(As::Text, toolTip),
      field<&V::hyperlink>(As::Text, hyperlink),
      field<&V::rotation>(As::Word, rotation),
  };
}
constexpr auto kRecordSteps = steps({}, {.group = 1}, {.group = 2});
constexpr auto kSlotSteps = steps({}, {}, {});
// Archives of kArchiveVersion lack the tool tip, so its step applies only from the next version
// on.
constexpr auto kArchiveSteps = steps({.since = kArchiveWithToolTip}, {}, {});

// Packs three flags into one byte, so each must be 0 or 1. An object that is shown and can grow,
// with notClosedAtPageBreak at 0, gives 1 | 0 | 4 = 5.
ErrorCode writePageFlags(FieldSink& sink, V& v) {
  return sink.Records()->WriteByte(uint8_t(v.shown | v.notClosedAtPageBreak << 1 | v.canGrow << 2));
}
constexpr Step<V> kPageSteps[] = {
    call<writePageFlags>(),
    field<&V::horAlignment>(As::Compact),
    field<&V::rotation>(As::Compact),
};

// Both formula lists keep the order of the value steps, and the archived one stops at the tool tip
// as its values do.
constexpr FormatTable<V> kTable{
    .attributes = kAttributes,
    .values = {252, kRecordVersion, 4, kRecordSteps},
    .definitionTag = 253,
    .definitionLengthSize = 4,
    .stored = {{Suppress, HorAlignment, kVerticalFormula, KeepTogether, CloseAtPageBreak, CanGrow,
                ToolTipText, Hyperlink, Rotation},
               2},
    .archive = {0, kArchiveWithToolTip, 0, std::span(kArchiveSteps).first(kArchivedSteps), kArchiveVersion},
    .archived = {{Suppress, HorAlignment, kVerticalFormula, KeepTogether, CloseAtPageBreak, CanGrow,
                  ToolTipText},
                 1},
    .slot = kSlotSteps,
    .page = {14, kPageRecordVersion, 2, kPageSteps},
};

}  // namespace

template <>
const FormatTable<V>& formatTable() {
  return kTable;
}

}  // namespace vr
