#include "output/formatting/objects/in_grid_cell.h"

#include "report/formats/border.h"
#include "report/formats/field_format.h"
#include "report/formats/font_colour.h"
#include "report/objects/object_format.h"
#include "report/objects/report_object.h"

namespace vr {

bool mayAskForGroups(const RDReportObject& object) {
  const RDFontColour* look = object.GetFontColour();
  const RDFieldFormat* format = object.GetFieldFormat();
  return object.GetObjectFormat()->HasFormulas() || object.GetAdornment()->HasFormulas() ||
         (look && look->HasFormulas()) || (format && format->HasFormulas()) || object.HasFieldElements();
}

}  // namespace vr
