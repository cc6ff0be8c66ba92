// Which interface a design host gets of which object.
#include "automation/report/report_body.h"
#include "designer/host/bands/area_design.h"
#include "designer/host/bands/section_design.h"
#include "designer/host/contents/chart_design.h"
#include "designer/host/contents/cross_tab_design.h"
#include "designer/host/contents/subreport_design.h"
#include "designer/host/fields/field_design.h"
#include "designer/host/objects/field_object_design.h"
#include "designer/host/objects/object_design.h"
#include "designer/host/report_design.h"
#include "designer/host/texts/text_design.h"

namespace vr {
namespace {

// Finds the design object that serves a given interface of a report object. createDesignerFace
// looks up the id in kFaces and calls the make function of that row, which checks the class of the
// body and builds a new design around it. The caller owns the result, and gets null both for an id
// without a row and for a body of another class.
struct FaceRow {
  GUID iid;
  std::unique_ptr<DesignerFace> (*make)(ServedBody&);  // null for an object of another class
};

// Makes a row from the interface, the design class and the engine class that the design needs. The
// lambda captures nothing, which lets it become the plain function pointer of the row.
template <class I, class Design, class Engine>
constexpr FaceRow faceOf{I::iid, [](ServedBody& body) -> std::unique_ptr<DesignerFace> {
                           auto* proxy = dynamic_cast<ServedProxy*>(&body);
                           // Many kinds of objects share ServedProxy, so the cast alone does not
                           // show that this one fits the design; its engine object must match too.
                           if (!proxy || !proxy->engine<Engine>()) return nullptr;
                           return std::make_unique<Design>(body);
                         }};

// The report is recognized by its own body class instead of an engine class, so faceOf does not
// fit it.
std::unique_ptr<DesignerFace> designOfReport(ServedBody& body) {
  if (!dynamic_cast<ReportBody*>(&body)) return nullptr;
  return std::make_unique<ReportDesign>(body);
}

// A design class can be created here only if it has a row. Each id should stand here once, since
// the first match decides.
const FaceRow kFaces[] = {
    {IDReport::iid, designOfReport},
    faceOf<IDArea, AreaDesign, RDArea>,
    faceOf<IDSection, SectionDesign, RDSection>,
    faceOf<IDReportObject, ObjectDesign, RDReportObject>,
    faceOf<IDFieldObject, FieldObjectDesign, RDFieldObject>,
    faceOf<IDTextObject, TextDesign, RDTextObject>,
    faceOf<IDSubreportObject, SubreportDesign, RDSubreportObject>,
    faceOf<IDCrossTabObject, CrossTabDesign, RDGridObject>,
    faceOf<IDGraphObject, ChartDesign, RDChartObject>,
    faceOf<IDFieldDefinition, FieldDesign, RDFieldDefinition>,
    faceOf<IDDatabaseFieldDefinition, DatabaseFieldDesign, RDDatabaseFieldDefinition>,
    faceOf<IDFormulaFieldDefinition, FormulaDesign, RDFormulaFieldDefinition>,
    faceOf<IDSQLExpressionFieldDefinition, SQLExpressionDesign, RDSQLExpressionFieldDefinition>,
    faceOf<IDRunningTotalFieldDefinition, RunningTotalDesign, RDRunningTotalFieldDefinition>,
    faceOf<IDParameterFieldDefinition, ParameterDesign, RDPromptingVarFieldDefinition>,
};

}  // namespace

std::unique_ptr<DesignerFace> createDesignerFace(ServedBody& body, const GUID& iid) {
  // A match ends the search even if make returns null.
  for (const FaceRow& row : kFaces)
    if (row.iid == iid) return row.make(body);
  return nullptr;
}

}  // namespace vr
