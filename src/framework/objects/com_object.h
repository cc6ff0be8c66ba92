// The bases of everything that a client can hold, over platform/com/object.h:
//
//   class CMSubreportLink : public Parts<QMDualWrapperObject, Dual<ISubreportLink>> { ... };
//
// A child holds its parent for as long as a client holds the child. Who deletes an object: its owner has it
// as Kept<T>, and whoever lets go last ends it; without an owner, that is the last client.
#pragma once
#include <memory>

#include "framework/base/object.h"
#include "platform/com/object.h"

namespace vr {

struct LetGo {
  void operator()(CCmdTarget* o) const { o->LetGo(); }
};
template <class T>
using Kept = std::unique_ptr<T, LetGo>;
template <class T, class... A>
Kept<T> makeKept(A&&... arguments) {
  auto* object = new T(std::forward<A>(arguments)...);
  object->Keep();
  return Kept<T>(object);
}

class QMCOMObject : public CCmdTarget {
 public:
  void Serialize(CArchive&) override;  // a QMArchive; throws what SerializeEx answers
  virtual ErrorCode SerializeEx(QMArchive&) { return 0; }
  // The parent never changes while the object lives.
  virtual CCmdTarget* GetParent() const { return nullptr; }
  void* GetInterface(const GUID& iid, bool addRef);  // null when it has none
  virtual IDispatch* GetIDispatch(bool addRef);

 protected:
  void OnFirstReference() override;
  void OnFinalRelease() override;
};
using QMAutoObject = QMCOMObject;

// Turns a client's pointer back into the object behind it. Objects of others do not know this interface.
class QMDualObject;
struct IObjectIdentity : IUnknown {
  static constexpr GUID iid{"B74E9903-4005-11D1-9BF0-00A0C932F7F4"};
  virtual HRESULT GetObject(QMDualObject**) = 0;
};
class QMDualObject : public Parts<QMCOMObject, IObjectIdentity> {
 public:
  using Parts::Parts;
  static QMDualObject* FromUnknown(IUnknown*);  // null for objects of others
  HRESULT GetObject(QMDualObject** out) override { return answer(this, out); }
};

// An object that only its clients own.
class QMDualWrapperObject : public QMDualObject {
 public:
  explicit QMDualWrapperObject(CCmdTarget* parent = nullptr) : parent_(parent) {}
  CCmdTarget* GetParent() const override { return parent_; }

 private:
  CCmdTarget* parent_;
};

}  // namespace vr
