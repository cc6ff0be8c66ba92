// The dialogs that commands run.
#include "report/commands/fields/experts.h"
#include "report/commands/fields/parameter_commands.h"

namespace vr {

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
