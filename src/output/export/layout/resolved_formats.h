// What callbacks tell of an object for one record: its formats, with their conditional formulas evaluated.
// Texts point into the values, so keep those for as long as the record is lent.
#pragma once
#include "output/export/layout_api.h"
#include "values/field_type.h"
#include "values/format_values.h"

namespace vr {

struct RDAdornmentTypeInstance;
struct RDFontColourInstance;
struct RDReportObjectFormatInstance;
struct RDSectionOptionsInstance;

void FillRecord(ExportFontInfo&, const RDFontColourInstance&);
void FillRecord(ExportBorderInfo&, const RDAdornmentTypeInstance&);
void FillRecord(ExportObjectFormat&, const RDReportObjectFormatInstance&);
void FillRecord(ExportSectionFormat&, const RDSectionOptionsInstance&);

// The field format set that a job lends. All its parts are there; those of other types keep what they had.
class ResolvedFieldFormat {
 public:
  ResolvedFieldFormat();
  ResolvedFieldFormat(const ResolvedFieldFormat&) = delete;

  const ExportFieldFormatSet& Fill(std::shared_ptr<const RDFieldFormatInstance>, FieldType);

 private:
  std::shared_ptr<const RDFieldFormatInstance> values_;
  ExportFieldFormatSet set_{};
  ExportCommonFormat common_{};
  ExportNumberFormat number_{};
  ExportBooleanFormat boolean_{};
  ExportDateFormat date_{};
  ExportTimeFormat time_{};
  ExportDateTimeFormat dateTime_{};
  ExportStringFormat string_{};
};

// Change a format as a library wants it. The record must be of the kind that suits the type; types without a
// kind change nothing. What lies beyond the record's size counts as 0.
void ApplyRecord(const ExportPageValueFormat&, FieldType, RDFieldFormatInstance&);
// `embedded` tells whether the field stands in a text: only there a number's reversed sign and the text for
// zero are taken too.
void ApplyRecord(const ExportFieldValueFormat&, FieldType, bool embedded, RDFieldFormatInstance&);

}  // namespace vr
