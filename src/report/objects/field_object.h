// Shows the value of one field.
#pragma once
#include "report/fields/field_reference.h"
#include "report/objects/report_object.h"

namespace vr {

class RDFieldObject : public RDReportObject {
 public:
  RDFieldObject();
  // Formats that are given are copied, the others are new.
  RDFieldObject(RDSection*, RDFieldDefinition*, LogicalFont*, Color = {},
                const RDReportObjectFormat* = nullptr, const RDAdornmentType* = nullptr,
                const RDFieldFormat* = nullptr);
  ~RDFieldObject() override;
  const ObjectKind& kind() const override { return kFieldObjectKind; }

  RDFieldDefinition* GetFieldDefinition() const override;
  ErrorCode SetFieldDefinition(RDFieldDefinition*);
  const RDFontColour* GetFontColour() const override;
  const RDFieldFormat* GetFieldFormat() const override;
  ErrorCode SetFontColour(const RDFontColour&);
  ErrorCode SetTextColour(Color);
  ErrorCode SetFieldFormat(const RDFieldFormat&);
};

}  // namespace vr
