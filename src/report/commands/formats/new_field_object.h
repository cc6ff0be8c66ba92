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

class RDFieldDefinition;
class RDFieldFormat;
class RDReportObject;
class RDSection;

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

}  // namespace vr
