// Commands on objects that are not built yet.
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

}  // namespace vr
