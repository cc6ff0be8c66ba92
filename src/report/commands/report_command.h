// What all commands on a report share.
//
// Undo gives back the report as it was stored, and a Do or Redo that fails leaves it as it was. A constructor
// changes nothing. Between its runs a command keeps only locations, indexes, names and snapshots: undo and
// redo delete objects and sections and make new ones, and a use of a field would decide what is read and
// stored.
#pragma once
#include "framework/document/history.h"
#include "report/objects/report_object.h"

namespace vr {

class RDReportDocument;

class ReportCommand : public QMCommand {
 public:
  explicit ReportCommand(RDReportDocument&, int32_t nameId = kNoName);

  RDReportDocument& GetDocument() const;
  RDReportDefinition& GetReportDefinition() const;
  int32_t GetSectionIndex(const RDSection*) const;  // Answers -1 if it is not in the report.
  RDSection* GetSectionAt(int32_t index) const;     // Answers null if there is none.
  // The location of an object that is not in the report names nothing.
  ObjectLocation FindObjectSection(const RDReportObject&) const;
  RDReportObject* GetObjectById(const ObjectLocation&) const;  // Answers null if there is none.
};

// A command on one object, which it finds by its location each time that it runs.
class ObjectCommand : public ReportCommand {
 public:
  ObjectCommand(RDReportDocument&, int32_t nameId, const RDReportObject&);
  ObjectCommand(RDReportDocument& report, int32_t nameId, const ObjectLocation& location)
      : ReportCommand(report, nameId), location_(location) {}

  RDReportObject* GetObject() const { return GetObjectById(location_); }  // Answers null if there is none.

 protected:
  // Answers error::notSupported if the location names no object of that class.
  template <class T>
  ErrorCode findObject(T*& object) const {
    object = dynamic_cast<T*>(GetObject());
    return object ? 0 : QMSetError(error::notSupported);
  }

  ObjectLocation location_;  // A command that moves its object keeps this up to date.
};

// An object whose place is known only when other commands are done. It may be gone by then.
class AwaitedObject : public QMObject {
 public:
  explicit AwaitedObject(RDReportObject&);
  ~AwaitedObject() override;
  RDReportObject* get() const { return object_; }  // Answers null once it is gone.
  ErrorCode locate(ObjectLocation&) const;         // Answers error::notSupported if it is gone.

 private:
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
  RDReportObject* object_;
};

// Changes nothing, but cannot be undone: submitting it empties the history. It goes straight to
// QMDoc::SubmitCommand, since there is nothing to confirm.
class HistoryBarrierCommand : public QMCommand {
 public:
  explicit HistoryBarrierCommand(QMDoc& document) : QMCommand(document) {}
  ErrorCode Do() override { return 0; }
};

}  // namespace vr
