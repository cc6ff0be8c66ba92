// How a new field looks: the user's options say that, and the default formats.
#pragma once
#include <memory>

#include "framework/base/error.h"
#include "framework/draw/font_key.h"
#include "model/enums.h"
#include "report/formats/border.h"
#include "report/objects/object_format.h"
#include "values/field_type.h"

namespace vr {

class LogicalFont;
class RDFieldDefinition;
class RDFieldFormat;
class RDReportDefinition;
class RDReportObject;
class RDSection;
struct RDFieldFormatInstance;
struct RDReportObjectFormatInstance;

// The object does not enter the section. Pictures need no font. Answers error::memoryFull if there is no such
// font, or if values of this type have no format.
ErrorCode makeFieldObject(RDSection&, RDFieldDefinition&, const FontKey&, std::unique_ptr<RDReportObject>&);

// What the options say of objects with such values. Types without a format get the values of a new one.
struct NewObjectLook {
  RDReportObjectFormat format;
  RDAdornmentType border;
};
NewObjectLook lookOfNewObject(FieldType);

// Numbers and amounts get a percent sign behind them.
void showPercentSign(RDFieldFormat&);

// How the heading above values of this type is aligned.
VRAlignment alignmentOfHeading(FieldType);

// The font that the options give to a new object for the field; null if there is none.
LogicalFont* fontOfNewField(const RDReportDefinition&, const RDFieldDefinition&);

// ---- How large a new object is, in twips

// Stands for all values of its type. The length matters only for texts: their characters, and one for the
// end.
struct ValueSample {
  FieldType type;
  uint32_t length;
  bool isSum = false;  // may be a thousand times as large as what it adds up
};
ValueSample sampleOf(const RDFieldDefinition&);  // A long text counts only in part.

// As wide as the sample, and as any date, any time or a long number can get; as high as the font. A turned
// one stands upright.
ErrorCode measureSample(const ValueSample&, const LogicalFont&, const RDReportObjectFormatInstance&,
                        const RDFieldFormatInstance&, Size&);
// Of an object that a designer inserts for the field. What cannot be measured gets 1440 × 200.
Size sizeOfNewField(RDReportDefinition&, RDFieldDefinition&);
// Of a total that is still to be made of the field.
Size sizeOfNewTotal(const RDReportDefinition&, const RDFieldDefinition& summarized, VRSummaryType);

}  // namespace vr
