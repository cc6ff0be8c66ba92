// Who names the groups of a report or grid.
#pragma once
#include "values/field_type.h"

namespace vr {

class RDFieldDefinition;
class RDFieldFormat;
class RDFormulaFieldDefinition;
class RDGroupOptions;

// The formula by which the groups are called, or null: options may keep one that is not in force.
RDFormulaFieldDefinition* NamingFormulaOf(const RDGroupOptions&);
// Whether the names of its groups are as good as new when they come from a file. Dates and numbers are
// written as the reader's region wants them, and a formula may have changed.
bool HasLastingNames(const RDGroupOptions&);

// Whether numbers stand in the field's objects, and so at the right by default. What a formula calls a
// report's group is a text, also if the group is formed on a number.
bool ShowsNumbers(const RDFieldDefinition&);

// The default format of a date or time that names a group shows no more than the group's period: "1/2021" for
// a month, as charts of the same group have it. Formats of other fields stay as they are, and those of rows
// and columns: they are called by the first or the last date of their period, as the user has chosen.
void FitFormatToPeriod(RDFieldFormat&, const RDFieldDefinition&);
// Asked when the type of the field may have changed; `before` is the former one. True if the field names a
// group of dates or times that has only got another period, and if the format is none of the usual ones, so
// that somebody must have chosen it.
bool KeepsFormatInNewPeriod(const RDFieldFormat&, const RDFieldDefinition&, FieldType before);
// Fits the format to the field's new type, and keeps what was chosen where that still has a meaning, also
// conditions. Answers false, and changes nothing, if the type is still the same or the field names a group of
// dates or times.
bool TakeFormatOfNewType(RDFieldFormat&, RDFieldDefinition&, FieldType before);

}  // namespace vr
