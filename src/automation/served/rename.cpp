/*
 * Puts a new name on an object, then records the change and announces it.
 */
#include "automation/served/rename.h"

#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"

namespace vr {

Status renameObject(const ServedBody& body, QMNamedObjectWithProxy& object, const std::string& name) {
  // Built before SetName, so the notice holds the old name for the comparison and the listeners.
  RenameNotice notice(object, object.GetName());
  if (name.empty() || !object.SetName(name)) return QMSetError(error::invalidName);
  if (object.GetName() == notice.name) return {};
  body.RecordChange();
  body.document()->GetReportDefinition()->Changed(ChangeObjectName, &notice);
  return {};
}

}  // namespace vr
