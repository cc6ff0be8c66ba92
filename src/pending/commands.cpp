// Commands on objects that are not built yet, and the dialogs that commands run.
#include "report/commands/fields/experts.h"
#include "report/commands/fields/parameter_commands.h"
#include "report/commands/formats/cross_tab_layout.h"
#include "report/commands/objects/insert_commands.h"
#include "text_ids.h"

namespace vr {

InsertCrossTabCommand::InsertCrossTabCommand(RDReportDocument& report,
                                             std::shared_ptr<const CrossTabDescription> description,
                                             const RDSection& section, const Rect& rect)
    : InsertObjectCommand(report, textId::insertCrossTab, section, rect),
      description_(std::move(description)) {}

ErrorCode InsertCrossTabCommand::BuildObject(RDSection&, Rect&, std::unique_ptr<RDReportObject>&) {
  return QMSetError(error::notImplemented);
}

CrossTabLayoutCommand::CrossTabLayoutCommand(RDReportDocument& report, const RDReportObject& crossTab,
                                             std::shared_ptr<const CrossTabDescription> description)
    : ObjectCommand(report, textId::formatCrossTab, crossTab), description_(std::move(description)) {}

ErrorCode CrossTabLayoutCommand::Do() {
  return QMSetError(error::notImplemented);
}

ErrorCode runStyleExpert(CWnd*, int32_t&, bool&) {
  return QMSetError(error::notImplemented);
}
ErrorCode applyReportStyle(RDReportDefinition&, int32_t) {
  return QMSetError(error::notImplemented);
}
ErrorCode runReportExpert(CWnd*, RDReportDocument&, int32_t, IDispatch*) {
  return QMSetError(error::notImplemented);
}

ErrorCode RunNewParameterField(CWnd*, RDReportDocument&, std::string&, std::unique_ptr<QMCommand>&) {
  return QMSetError(error::notImplemented);
}
ErrorCode RunEditParameterField(CWnd*, RDReportDocument&, const RDPromptingVarFieldDefinition&,
                                std::unique_ptr<QMCommand>&) {
  return QMSetError(error::notImplemented);
}

}  // namespace vr
