/*
 * Lets a host change a subreport's links and import the subreport again from its file.
 */
#include "designer/host/contents/subreport_design.h"

#include "designer/experts/subreport/links_page.h"
#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "report/document/reimport.h"
#include "text_ids.h"

namespace vr {

Status SubreportDesign::updateSubreportLinks(Ready, HostWindow parent) {
  return submit(RunSubreportLinksDialog(parent, report(), &object()));
}

const SubreportImportInfo& SubreportDesign::file() const {
  const RDReportDocument* subreport = object().GetSubreportDocument();
  // A reference cannot stand for a missing document, so this throws, and canReimportSubreport
  // throws with it.
  if (!subreport) throw COleException(E_POINTER);
  return subreport->importInfo;
}

bool SubreportDesign::canReimportSubreport() const {
  return !file().path.empty();
}

Result<bool> SubreportDesign::ReimportSubreport(Ready) {
  if (!canReimportSubreport()) return QMSetError(error::subreportNotReimported);
  if (!NeedsReimport(file(), ReimportMode::OnRequest)) return false;
  const std::string question =
      resourceText(textId::notUndoable) + resourceText(textId::askCloseSubreportPreviews);
  if (applicationMessageBox(question, MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) != IDYES) return false;
  // The message box may have stayed open for long, so readiness is tested again before the
  // subreport is replaced.
  requireReady();
  ReimportResult result;
  // Without the qualifier, the name would find this method and not the function of the namespace.
  if (auto e = vr::ReimportSubreport(object(), ReimportMode::OnRequest, result)) return e;
  return result.done;
}

}  // namespace vr
