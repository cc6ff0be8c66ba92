// Places a field in a section.
#pragma once
#include "framework/draw/font_key.h"
#include "report/commands/objects/insert_object.h"

namespace vr {

struct FieldInsertion {
  const RDSection& section;
  Rect rect;  // Without a size, the object becomes as large as its values need.
  FontKey font;
  // Adds the field's heading to the page header, and a guideline at the field's left edge.
  bool withHeading = false;
  // Where placement is not free, the field goes up or down to the section's first guideline.
  bool onFirstGuideline = false;
  FreePlace sought = FreePlace::NotSought;
};

class InsertFieldCommand : public InsertObjectCommand {
 public:
  InsertFieldCommand(RDReportDocument&, const RDFieldDefinition&, const FieldInsertion&);

  ErrorCode Do() override;
  ErrorCode Undo() override;
  ErrorCode Redo() override;

 private:
  ErrorCode BuildObject(RDSection&, Rect&, std::unique_ptr<RDReportObject>&) override;
  ErrorCode addHeading(const RDFieldDefinition&, const Rect&);
  ErrorCode moveToGuideline(const RDSection&, Rect&);

  Snapshot field_;
  FontKey font_;
  bool withHeading_, onFirstGuideline_;
  CommandSteps preparations_;
};

}  // namespace vr
