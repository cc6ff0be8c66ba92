// Records of formats as they stand in the design: with the texts of their conditional formulas.
#pragma once
#include "output/export/layout/record_arena.h"
#include "values/field_type.h"

namespace vr {

class RDAdornmentType;
class RDFieldFormat;
class RDFontColour;
class RDReportObject;
class RDReportObjectFormat;
class RDSectionOptions;

const ExportFontInfo* DescribeFont(RecordArena&, const RDFontColour&);
const ExportBorderInfo* DescribeBorder(RecordArena&, const RDAdornmentType&);
ExportObjectFormat& DescribeObjectFormat(RecordArena&, const RDReportObjectFormat&);
ExportSectionFormat& DescribeSectionFormat(RecordArena&, const RDSectionOptions&);
const ExportFieldFormatSet* DescribeFieldFormat(RecordArena&, const RDFieldFormat&, FieldType);
// How a page shows the value of a field object, or a text object; null for types that it does not show as
// text.
const ExportPageValueFormat* DescribePageFormat(RecordArena&, const RDReportObject&);

}  // namespace vr
