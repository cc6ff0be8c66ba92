// A section as its design host edits it. Places and sizes are twips.
#pragma once
#include "designer/host/design.h"
#include "report/bands/section.h"
#include "report/fields/field_definition.h"
#include "report/objects/report_object.h"
#include "served/IDSection.h"

namespace vr {

// Hands a report section to a design host. What the host asks about texts, minimum height and
// permitted contents is answered by the section itself, while adding below, merging, deleting and
// hiding are submitted as commands.
class SectionDesign : public Faces<SectionDesign, DesignOf<RDSection>, IDSection> {
 public:
  using Faces::Faces;

  std::string getLongDescription() const;
  std::string getShortDescription() const;
  std::string getAbbreviation() const;
  Status insertFieldObject(Ready, RDFieldDefinition& field, int32_t left, int32_t top);
  int32_t getMinimumSectionHeight() const;
  One canInsertSummaryField() const;
  One canInsertChart(VRGraphDataType type, int16_t groupNumber) const;
  Status changeSectionHeight(Ready, int32_t height);
  Status insertTextObject(Ready, int32_t left, int32_t top);
  Status insertSpecialVarObject(Ready, VRSpecialVarType type, int32_t left, int32_t top);
  Status DeleteObject(Ready, RDReportObject& object);
  Status insertLineObject(Ready, int32_t topX, int32_t topY, int32_t bottomX, int32_t bottomY,
                          RDSection* endSection);
  Status insertBoxObject(Ready, int32_t topX, int32_t topY, int32_t bottomX, int32_t bottomY,
                         RDSection* endSection);
  Status insertOleObject(Ready, int32_t left, int32_t top);
  Status insertCrossTab(Ready, HostWindow, int32_t left, int32_t top);
  Status insertSubreport(Ready, HostWindow, int32_t left, int32_t top, const VARIANT& designers,
                         IDispatch* components);
  // Where no object of the main report shows the subreport, the section's own name is returned
  // without a prefix.
  std::string getFullName() const;  // In a subreport, the name of its object and "_" stand in front.
  // The new section gets the index after this one in the same area: called on index 0, it asks for
  // index 1.
  Status insertSectionBelow(Ready);
  // Arranging is requested for the merge only if this section's freeFormPlacement is off.
  Status mergeSectionBelow(Ready);
  // Fails with invalidSection, before anything is submitted, if the area holds just this one
  // section.
  Status deleteSection(Ready);
  Status showHideSection(Ready);
  Status pasteObject(Ready, int32_t left, int32_t top, int32_t right, int32_t bottom, RDSection* endSection,
                     int32_t endRight, int32_t endBottom);
  Status insertUnboundField(Ready, int32_t left, int32_t top, VRFieldValueType type);
  Status insertHyperLinks(Ready, HostWindow, int32_t left, int32_t top);

 private:
  bool getsHeadings() const;
  template <class Insert>
  Status insertDrawing(Point from, RDSection* endSection, Point to);
};

}  // namespace vr
