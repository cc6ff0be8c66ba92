// What stands behind an interface: plain C++, which never sees an HRESULT, a BSTR or an out pointer.
//
//   class RDSortFieldProxy : public Faces<RDSortFieldProxy, ProxyOf<RDSortField>, ISortField> {
//    public:
//     using Faces::Faces;
//     VRSortDirection SortDirection() { return object().GetDirection(); }
//     Status SetSortDirection(Ready, VRSortDirection);
//   };
//
// "How an interface gets its body" in docs/architecture.md tells the rest.
#pragma once
#include "automation/needs/designer.h"
#include "framework/objects/automation_error.h"
#include "framework/objects/proxy.h"

namespace vr {

class RDReportDocument;

// The state that a member needs: as the first parameter of a function, or in a property's line.
enum class Need : uint8_t {
  Object,    // The object is not gone. The other conditions include this one.
  Idle,      // Nothing prints: for what prints or reads, and leaves the design as it is.
  Ready,     // Also no dialog of a design host's member is open: for what changes the design.
  Editable,  // Also in the section's own format event, where the change lasts for one printing.
  Running,   // A run is under way, and one of its events is being handled.
  Anytime,   // Not even the object: for a report that is neither new nor opened yet.
};
template <Need n>
struct Needs {};
using Idle = Needs<Need::Idle>;
using Ready = Needs<Need::Ready>;
using Editable = Needs<Need::Editable>;
using Running = Needs<Need::Running>;
using Anytime = Needs<Need::Anytime>;

// How a call ended: well, with an error of the engine, or with a status of the platform.
struct [[nodiscard]] Status {
  Status() = default;
  Status(ErrorCode e) : error(e) {}
  Status(HRESULT h) : platform(h) {}
  explicit operator bool() const {
    return error || failed(platform);
  }  // as with ErrorCode: true is a failure
  ErrorCode error;
  HRESULT platform = S_OK;
};

// A value, or why there is none.
template <class T>
struct [[nodiscard]] Result {
  template <class U>
  requires std::is_convertible_v<U&&, T> Result(U&& v) : value(std::forward<U>(v)) {}
  Result(ErrorCode e) : status(e) {}
  Result(HRESULT h) : status(h) {}
  Result(Status s) : status(s) {}
  Status status;
  T value{};
};

// Ends the call from a depth where no status can be answered. It returns if there is none.
inline void refuse(Status status) {
  if (failed(status.platform)) throw COleException(status.platform);
  QMThrowError(status.error);
}

class ServedBody {
 public:
  virtual CCmdTarget& counted() = 0;  // whom clients hold, and ask for other interfaces
  // Answers E_POINTER when the object is gone, E_ACCESSDENIED in another state than the needed one.
  virtual HRESULT admits(Need) const = 0;
  virtual RDReportDocument* document() const = 0;  // the report that it belongs to; null for objects without
  // Ends undo and redo, as every change of the design by a client must; while the report is formatted there
  // are none. A failure ends the call.
  void RecordChange() const;

 protected:
  ~ServedBody() = default;
};

// Runs a member: with its object and the thread's errors in order. Exceptions become statuses.
HRESULT runServed(const GUID& iid, ServedBody&, Need, Status (*run)(void* call), void* call);
template <class Call>
HRESULT runServed(const GUID& iid, ServedBody& body, Need need, Call&& call) {
  return runServed(
      iid, body, need, [](void* c) -> Status { return (*static_cast<std::remove_reference_t<Call>*>(c))(); },
      &call);
}

// The report's own answer to Need; whether its definition is there.
HRESULT reportAdmits(RDReportDocument*, Need);

// ---- Whose body it is

// The proxy's engine object. E_POINTER ends the call when it is gone: a host that hears of a change may
// delete what the change is about.
inline QMObjectWithProxy& engineObjectOf(const QMProxy& proxy) {
  QMObjectWithProxy* object = proxy.GetEngineObject();
  if (!object) throw COleException(E_POINTER);
  return *object;
}

// The proxy of an engine object. It outlives the object, and then answers E_POINTER to all.
class ServedProxy : public QMProxy, public ServedBody {
 public:
  using QMProxy::QMProxy;
  CCmdTarget& counted() override { return *this; }
  HRESULT admits(Need) const override;
  RDReportDocument* document() const override;
  CCmdTarget* Parent() const { return GetParent(); }  // the report, unless a body says otherwise

 protected:
  void* findPart(const GUID&) override;

 private:
  DesignerFaces designer_;
};
template <class T, class Base = ServedProxy>
class ProxyOf : public Base {
 public:
  using Engine = T;
  explicit ProxyOf(T& object) : Base(object) {}
  T& object() const { return static_cast<T&>(engineObjectOf(*this)); }
};

// An object that only its clients own, about a report or about an engine object of one; or one that a client
// creates by itself, which belongs to no report.
class ServedWrapper : public QMDualWrapperObject, public ServedBody {
 public:
  ServedWrapper() = default;
  explicit ServedWrapper(RDReportDocument&);
  explicit ServedWrapper(QMObjectWithProxy&);
  CCmdTarget& counted() override { return *this; }
  HRESULT admits(Need) const override;
  RDReportDocument* document() const override;
  CCmdTarget* Parent() const { return GetParent(); }  // what it is about

 protected:
  template <class T>
  T& about() const {
    return static_cast<T&>(engineObjectOf(*proxy_));
  }

 private:
  QMProxy* proxy_ = nullptr;  // Held as the parent; null for those about the report itself.
};

}  // namespace vr
