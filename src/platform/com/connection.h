// Events: a connectable object has connection points, one for each interface through which it calls its
// clients.
//
//   class Doc : public Parts<CCmdTarget, Dual<IDoc>, Connectable> {
//     CConnectionPoint changes_{*this, IPropertyNotifySink::iid};
//     std::vector<CConnectionPoint*> connectionPoints() override { return {&changes_}; }
//     ... changes_.notify<IPropertyNotifySink>([&](auto& sink) { return sink.OnChanged(id); });
#pragma once
#include <memory>
#include <mutex>
#include <span>
#include <type_traits>
#include <vector>

#include "platform/com/object.h"

namespace vr {

// Part of its owner: it lives and is counted with it, but is an object of its own to clients.
class CConnectionPoint : public IConnectionPoint {
 public:
  CConnectionPoint(CCmdTarget& owner, const GUID& iid) : owner_(owner), iid_(iid) {}
  virtual ~CConnectionPoint() = default;
  CConnectionPoint(const CConnectionPoint&) = delete;

  // Calls the sinks that are advised when it begins, in their order; one that is unadvised meanwhile is left
  // out. Sinks may advise and unadvise while they are called, from any thread. The first failure ends it and
  // is answered. With a cookie, only the sink that got this cookie is called.
  template <class I, class Call>
  HRESULT notify(Call call, uint32_t cookie = 0) {
    if (auto sinks = currentSinks())
      for (auto& s : *sinks)
        if (s->advised && (!cookie || s->cookie == cookie))
          if (HRESULT h = call(*static_cast<I*>(static_cast<void*>(s->sink.get()))); failed(h)) return h;
    return S_OK;
  }
  bool hasSinks() const { return currentSinks() != nullptr; }

  const GUID& GetIID() const { return iid_; }
  HRESULT QueryInterface(const GUID&, void**) override;
  uint32_t AddRef() override { return owner_.ExternalAddRef(); }
  uint32_t Release() override { return owner_.ExternalRelease(); }
  HRESULT GetConnectionInterface(GUID*) override;
  HRESULT GetConnectionPointContainer(IConnectionPointContainer**) override;
  HRESULT Advise(IUnknown* sink, uint32_t* cookie) override;
  HRESULT Unadvise(uint32_t cookie) override;
  HRESULT EnumConnections(IEnumConnections**) override;

 protected:
  // Nothing here overrides the first two. OnAdvise: a sink has come, or gone. GetMaxConnections: how many
  // there may be at once; -1 for any number.
  virtual void OnAdvise(bool advised) {}
  virtual int GetMaxConnections() { return -1; }
  virtual void* QuerySinkInterface(IUnknown* sink);  // Answers the counted interface that notify calls.

 private:
  struct Sink {
    uint32_t cookie;
    ComPtr<IUnknown> sink;
    std::atomic<bool> advised{true};
  };
  using Sinks = std::vector<std::shared_ptr<Sink>>;
  std::shared_ptr<const Sinks> currentSinks() const {
    std::lock_guard lock(changing_);
    return sinks_;
  }
  CCmdTarget& owner_;
  GUID iid_;
  mutable std::mutex changing_;
  std::shared_ptr<const Sinks> sinks_;  // replaced as a whole; null: none
};

// A point for events that are called by their ids. Its sinks need no more than IDispatch.
class EventPoint : public CConnectionPoint {
 public:
  using CConnectionPoint::CConnectionPoint;
  // The last argument comes first. One client's failure is nothing to the others: all are called. Then the
  // first exception that a client has described is thrown, as a COleDispatchException.
  void fire(int32_t id, std::span<VARIANT> lastFirst);

 protected:
  void* QuerySinkInterface(IUnknown* sink) override;
};

// The interface part of a connectable object.
class Connectable : public IConnectionPointContainer {
 public:
  HRESULT EnumConnectionPoints(IEnumConnectionPoints**) override;
  HRESULT FindConnectionPoint(const GUID&, IConnectionPoint**) override;  // E_NOINTERFACE when it has none

 protected:
  ~Connectable() = default;
  virtual std::vector<CConnectionPoint*> connectionPoints() = 0;
};

// Connects a sink to an object's connection point for iid.
HRESULT advise(IUnknown* source, const GUID& iid, IUnknown* sink, uint32_t* cookie);
HRESULT unadvise(IUnknown* source, const GUID& iid, uint32_t cookie);

}  // namespace vr
