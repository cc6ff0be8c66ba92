/*
 * Pairs two reports of one design by index alone and replaces objects in the second by what a
 * clipboard carries over from the first. Each object passes through a clipboard of its own. Both
 * reports need the same sections with the same objects in the same order, or a wrong object is
 * removed.
 */
#include "pasted_objects.h"

#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/needs/charts.h"
#include "report/objects/object_clipboard.h"
#include "support/hosted_report.h"
#include "support/test_report.h"

namespace vr {

// A chart of a cross-tab goes on with that one, and not with its copy.
static bool isCharted(const RDReportObject& object) {
  // The cross-tab counts as charted only if a chart points to this very object, not to an equal
  // one.
  return std::ranges::any_of(object.GetReportDefinition()->GetSections(), [&](const RDSection* section) {
    return std::ranges::any_of(section->GetObjects(), [&](const auto& other) {
      const auto* chart = dynamic_cast<const AnalysisContents*>(other.get());
      return chart && chart->GetShownGrid() == &object;
    });
  });
}

void pasteObjectsOf(const client::Report& from, const client::Report& to) {
  RDReportDefinition& target = *documentOf(to.get()).GetReportDefinition();
  for (RDSection* source : documentOf(from.get()).GetReportDefinition()->GetSections()) {
    RDSection& section =
        *target.GetSections()[size_t(source->GetReportDefinition()->GetSectionIndex(source))];
    for (int32_t place = 0; place < source->GetObjects().GetSize(); ++place) {
      RDReportObject& object = *source->GetObjects()[place];
      if (!object.CanCopy() || object.IsAnalysisObject() || object.IsDrawingObject() || isCharted(object))
        continue;
      COleDataSource clipboard;
      std::unique_ptr<RDReportObject> pasted;
      must(object.CopyToClipboard(clipboard, {}));
      // The old object goes before the new one comes in at the same place, so later objects keep
      // their indexes.
      must(RemoveObject(target, *section.GetObjects()[place]));
      must(RDReportObject::CreateFromDataObject(clipboard, &section, pasted));
      InsertObject(target, std::move(pasted), section, object.GetContentRect(), place);
    }
  }
}

}  // namespace vr
