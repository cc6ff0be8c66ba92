// What the report model asks of the object model.
#pragma once
#include <functional>
#include <memory>
#include <utility>

#include "framework/objects/proxy.h"

namespace vr {

class CConnectionPoint;
class DSRecordReader;
struct DBFieldMapItem;
struct DBTableRecord;
class QMChangeData;
class RDReportDocument;
class RDSection;

// The interfaces that a report's document has besides those of the platform, and what they keep: its
// application, and the event that a client is handling. A subreport has its own.
class ReportFaces {
 public:
  virtual ~ReportFaces() = default;
  virtual void* findPart(const GUID& iid) = 0;  // Adds no reference. Null for an interface that it lacks.
  virtual std::vector<CConnectionPoint*> connectionPoints() = 0;  // besides those of the report's events

  DSRecordReader* eventReader = nullptr;  // While a client handles an event of formatting: its record.
  class EventScope {
   public:
    EventScope(ReportFaces& faces, DSRecordReader* reader)
        : faces_(faces), before_(std::exchange(faces.eventReader, reader)) {}
    EventScope(const EventScope&) = delete;
    ~EventScope() { faces_.eventReader = before_; }

   private:
    ReportFaces& faces_;
    DSRecordReader* before_;
  };
};
std::unique_ptr<ReportFaces> createReportFaces(RDReportDocument&);

// Makes the proxy of a field, an area, a section, a sort field or an alert.
Kept<QMProxy> createAutomationProxy(QMObjectWithProxy&);

bool hasFormatEvent(const RDSection&);  // Whether a client handles the section's format event.
// The next two functions are called only for objects that have a proxy.
void fireSectionFormatEvent(RDSection&, DSRecordReader*);
void firePropertyChange(QMObjectWithProxy&, int32_t dispatchId);
// Adding and removing keep the named members of a main report in step with its sections.
void addReportMember(RDReportDocument&, RDSection&);
void removeReportMember(RDReportDocument&, RDSection&);

// Lets clients who have asked for it say what has become of a table's fields. False: the user is to be asked
// for those without a counterpart.
bool mapFieldsByEvent(RDReportDocument&, std::vector<DBFieldMapItem>&, const DBTableRecord& stored,
                      const DBTableRecord& current);

// Calls `tell` with the COM object that tells clients of this change, or with null if the change has none.
// `code` is one of report/definition/change.h. The object is good only until `tell` returns.
void withClientNotice(RDReportDocument&, int32_t code, QMChangeData&,
                      const std::function<void(IUnknown*)>& tell);
// Tells hosts that sections or objects, which are named members of the main report, have come, gone or got
// another name.
void updateReportMembers(RDReportDocument&, int32_t code, QMChangeData&);

}  // namespace vr
