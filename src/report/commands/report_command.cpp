/*
 * Translates between the live sections and objects of a report and the indexes and locations that
 * commands store. Each lookup goes through the document's current report definition, so a stored
 * location is resolved afresh at every call. AwaitedObject instead holds a pointer and registers
 * as a dependent to learn when it dies.
 */
#include "report/commands/report_command.h"

#include "report/bands/placed_objects.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"

namespace vr {

ReportCommand::ReportCommand(RDReportDocument& report, int32_t nameId) : QMCommand(report, nameId) {}

RDReportDocument& ReportCommand::GetDocument() const {
  // The cast holds because the constructor accepts only an RDReportDocument.
  return static_cast<RDReportDocument&>(document);
}

RDReportDefinition& ReportCommand::GetReportDefinition() const {
  return *GetDocument().GetReportDefinition();
}

int32_t ReportCommand::GetSectionIndex(const RDSection* section) const {
  return GetReportDefinition().GetSectionIndex(section);
}

RDSection* ReportCommand::GetSectionAt(int32_t index) const {
  const std::vector<RDSection*>& sections = GetReportDefinition().GetSections();
  // The signed size lets a negative index, such as the -1 of GetSectionIndex, fail the test and
  // give null.
  return index >= 0 && index < std::ssize(sections) ? sections[index] : nullptr;
}

ObjectLocation ReportCommand::FindObjectSection(const RDReportObject& object) const {
  return GetObjectLocation(GetReportDefinition(), object);
}

RDReportObject* ReportCommand::GetObjectById(const ObjectLocation& location) const {
  return GetObjectAtLocation(GetReportDefinition(), location);
}

ObjectCommand::ObjectCommand(RDReportDocument& report, int32_t nameId, const RDReportObject& object)
    : ReportCommand(report, nameId), location_(FindObjectSection(object)) {}

AwaitedObject::AwaitedObject(RDReportObject& object) : object_(&object) {
  object.AddDependent(this);
}

AwaitedObject::~AwaitedObject() {
  if (object_) object_->RemoveDependent(this);
}

void AwaitedObject::OnDependencyChanged(QMObject*, int32_t hint, intptr_t) {
  // Clearing the pointer also keeps the destructor from calling RemoveDependent on a deleted
  // object.
  if (hint == HintDeleted) object_ = nullptr;
}

ErrorCode AwaitedObject::locate(ObjectLocation& location) const {
  // An object that still exists but belongs to no report has no location either.
  if (!object_ || !object_->GetReportDefinition()) return QMSetError(error::notSupported);
  location = GetObjectLocation(*object_->GetReportDefinition(), *object_);
  return 0;
}

}  // namespace vr
