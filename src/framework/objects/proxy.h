// Objects of the report are no COM objects themselves: each gets a proxy when a client first asks for it. The
// proxy holds the document. When the object goes, its proxy stays for its clients, without an object.
#pragma once
#include <string>

#include "framework/objects/com_object.h"

namespace vr {

class QMDocBase;
class QMObjectWithProxy;

class QMProxy : public QMDualObject {
 public:
  explicit QMProxy(QMObjectWithProxy&);
  CCmdTarget* GetParent() const override;
  QMObjectWithProxy* GetEngineObject() const { return object_; }  // null once it is gone
  template <class T>
  T* engine() const {
    return dynamic_cast<T*>(object_);
  }
  void Detach(const QMObjectWithProxy*);
  static QMObjectWithProxy* FromUnknown(IUnknown*);  // null for others, and when the object is gone

 private:
  QMDocBase* const document_;
  QMObjectWithProxy* object_;
};

class QMObjectWithProxy : public QMObjectWithDependencies {
 public:
  QMObjectWithProxy() = default;
  QMObjectWithProxy(const QMObjectWithProxy& o)
      : QMObjectWithDependencies(o) {}  // a copy gets a proxy of its own
  QMObjectWithProxy& operator=(const QMObjectWithProxy&) { return *this; }
  ~QMObjectWithProxy() override;

  virtual QMDocBase* GetDocument() const = 0;  // Also called GetProxyParent.
  QMProxy* GetProxy();                         // made on first use; null when it cannot be made
  QMProxy* GetExistingProxy() const { return proxy_.get(); }  // without one, nobody listens for events
  HRESULT QueryInterface(const GUID& iid, void** out);
  void* GetInterface(const GUID& iid, bool addRef);
  IDispatch* GetIDispatch(bool addRef);

 protected:
  virtual Kept<QMProxy> CreateProxy() = 0;

 private:
  Kept<QMProxy> proxy_;
};

// An object with a name that nobody else has in its document, in any letter case. Names are letters and
// digits of any script, beginning with a letter.
class QMNamedObjectWithProxy : public QMObjectWithProxy {
 public:
  QMNamedObjectWithProxy() = default;
  QMNamedObjectWithProxy(const QMNamedObjectWithProxy& o) : QMObjectWithProxy(o) {}  // a copy has no name yet
  QMNamedObjectWithProxy& operator=(const QMNamedObjectWithProxy&) { return *this; }
  ~QMNamedObjectWithProxy() override;

  const std::string& GetName();  // An object without a name gets one, such as "Text3".
  const std::string& GetStoredName() const { return name_; }  // empty when it has none yet
  virtual bool SetName(std::string_view);  // Answers false if the name is not valid, or taken.
  bool IsValidName(std::string_view) const;
  // Registers in its own document, unless another is given. Answers false if the name is taken there, or it
  // has none.
  bool RegisterName(QMDocBase* nameSpace = nullptr);
  bool UnregisterName();  // it keeps the name, which is free for others

  ErrorCode SerializeEx(QMArchive&) override;  // the name and the dispatch id, in side stream 257
  virtual ErrorCode WriteName(QMArchive&);     // Also called WriteNameRecord.
  virtual ErrorCode ReadName(QMArchive&);      // Also called ReadNameRecord.
  // The class by which clients know such objects. False: there is none. Nothing here asks for it.
  virtual bool GetClassID(GUID&) const { return false; }

  int32_t dispatchId = -1;  // The id by which hosts know the object; -1 until it has one.

 protected:
  virtual std::string GetDefaultNamePrefix() const = 0;  // Also called GetKindName.
  virtual uint16_t GetNameKind() const = 0;              // default names are numbered by kind; also: GetKind
  void MakeDefaultName();
  // For names as they are stored: unchecked, and registered only when they are free.
  void TakeName(std::string, QMDocBase* nameSpace);

 private:
  friend class QMDocBase;
  std::string name_;
  QMDocBase* nameSpace_ = nullptr;
};

}  // namespace vr
