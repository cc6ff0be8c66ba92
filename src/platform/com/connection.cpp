/*
 * Lets an object call back its clients: each connection point keeps a list of sinks, and lists,
 * finds and hands out such points. The list is never changed in place. Advise and Unadvise copy it
 * under the lock, change the copy and put it in place of the old one, so that a running notify
 * goes on over the list it started with and holds no lock while it calls clients. References to a
 * point are counted on its owner. The free functions at the end do the client's part, from a
 * source object to the point and its cookie.
 */
#include "platform/com/connection.h"

#include <optional>

#include "platform/base/error.h"
#include "platform/com/bstr.h"
#include "platform/com/enumerator.h"

namespace vr {
namespace {

struct Connection {
  uint32_t cookie;
  ComPtr<IUnknown> sink;
};
// The copy of the ComPtr counts a reference and detach gives it away, so the receiver of the
// CONNECTDATA has to release the sink, while the enumerator keeps its own reference.
void handOutConnection(const Connection& from, CONNECTDATA& to) {
  to = {ComPtr(from.sink).detach(), from.cookie};
}
void handOutPoint(const ComPtr<IConnectionPoint>& from, IConnectionPoint*& to) {
  to = ComPtr(from).detach();
}

// One counter serves all points, so two points do not give out the same cookie until 32 bits wrap
// around.
std::atomic<uint32_t> lastCookie{0};

}  // namespace

// Answers for the point alone. The owner's other interfaces are reached through
// GetConnectionPointContainer, although AddRef here counts the owner.
HRESULT CConnectionPoint::QueryInterface(const GUID& iid, void** out) {
  if (!out) return E_POINTER;
  *out =
      iid == IUnknown::iid || iid == IConnectionPoint::iid ? static_cast<IConnectionPoint*>(this) : nullptr;
  if (!*out) return E_NOINTERFACE;
  AddRef();
  return S_OK;
}

HRESULT CConnectionPoint::GetConnectionInterface(GUID* iid) {
  return answer(iid_, iid);
}

HRESULT CConnectionPoint::GetConnectionPointContainer(IConnectionPointContainer** out) {
  return owner_.ExternalQueryInterface(IConnectionPointContainer::iid, reinterpret_cast<void**>(out));
}

// The result is exactly the pointer that the sink gave for iid_, since notify casts it back from
// void* without any adjustment. Its reference passes to Advise, which adopts it.
void* CConnectionPoint::QuerySinkInterface(IUnknown* sink) {
  void* found = nullptr;
  return succeeded(sink->QueryInterface(iid_, &found)) ? found : nullptr;
}

// Prefers the point's own event interface and falls back to IDispatch. As fire calls either
// through IDispatch, the point's iid must name an interface derived from IDispatch.
void* EventPoint::QuerySinkInterface(IUnknown* sink) {
  void* found = CConnectionPoint::QuerySinkInterface(sink);
  if (!found) static_cast<void>(sink->QueryInterface(IDispatch::iid, &found));
  return found;
}

// All clients hear of the event. Then what the first of them has thrown is thrown on; other failures mean no
// more than that a client does not handle the event.
void EventPoint::fire(int32_t id, std::span<VARIANT> lastFirst) {
  DISPPARAMS arguments{lastFirst.data(), nullptr, uint32_t(lastFirst.size()), 0};
  std::optional<COleDispatchException> thrown;
  // The callback answers S_OK in every case, because notify would stop at the first failure and
  // leave the remaining sinks uncalled.
  static_cast<void>(notify<IDispatch>([&](IDispatch& sink) {
    EXCEPINFO told{};
    const HRESULT status = sink.Invoke(id, GUID{}, 0, DISPATCH_METHOD, &arguments, nullptr, &told, nullptr);
    if (status != DISP_E_EXCEPTION) return S_OK;
    // All three texts are ours to free.
    const Bstr source = Bstr::adopt(told.source), description = Bstr::adopt(told.description),
               helpFile = Bstr::adopt(told.helpFile);
    // A later exception is dropped only here, after its texts have been adopted and will thus be
    // freed.
    if (thrown) return S_OK;
    thrown.emplace(told.code, description.text());
    thrown->source = source.text();
    thrown->helpFile = helpFile.text();
    thrown->helpContext = told.helpContext;
    if (failed(told.scode)) thrown->status = told.scode;
    return S_OK;
  }));
  if (thrown) throw *thrown;
}

HRESULT CConnectionPoint::Advise(IUnknown* sink, uint32_t* cookie) {
  if (cookie) *cookie = 0;
  if (!sink || !cookie) return E_POINTER;
  auto added = std::make_shared<Sink>();
  added->sink = ComPtr<IUnknown>::adopt(static_cast<IUnknown*>(QuerySinkInterface(sink)));
  if (!added->sink) return E_NOINTERFACE;
  // After 4294967295 the counter wraps to 0, and the loop takes one step more, to 1.
  while (!(added->cookie = ++lastCookie)) {  // 0 is no cookie
  }
  {
    std::lock_guard lock(changing_);
    auto sinks = std::make_shared<Sinks>(sinks_ ? *sinks_ : Sinks());
    // Runs under the lock, which is not recursive: an override must not call hasSinks, Advise or
    // Unadvise of this point. With a limit of 1 and one sink present, 1 >= 1 refuses the second,
    // and the cookie stays 0.
    int most = GetMaxConnections();
    if (most >= 0 && sinks->size() >= size_t(most)) return CONNECT_E_ADVISELIMIT;
    sinks->push_back(added);
    sinks_ = std::move(sinks);
  }
  *cookie = added->cookie;
  // Called after the lock is released and the cookie is stored, so an override may use the point
  // again.
  OnAdvise(true);
  return S_OK;
}

HRESULT CConnectionPoint::Unadvise(uint32_t cookie) {
  std::shared_ptr<const Sinks> old;  // released outside the lock: a sink's end may run code that calls us
  {
    std::lock_guard lock(changing_);
    old = sinks_;
    auto sinks = std::make_shared<Sinks>(old ? *old : Sinks());
    auto found = std::find_if(sinks->begin(), sinks->end(), [=](auto& s) { return s->cookie == cookie; });
    if (found == sinks->end()) return CONNECT_E_NOCONNECTION;
    (*found)->advised = false;
    // The Sink itself is shared with the lists that running notifications walk. The flag cleared
    // above therefore reaches them, while the erase affects this copy only.
    sinks->erase(found);
    // An empty list is stored as null, which is what hasSinks tests for.
    sinks_ = sinks->empty() ? nullptr : std::move(sinks);
  }
  OnAdvise(false);
  return S_OK;
}

HRESULT CConnectionPoint::EnumConnections(IEnumConnections** out) {
  if (!out) return E_POINTER;
  std::vector<Connection> connections;
  if (auto sinks = currentSinks())
    for (auto& s : *sinks) connections.push_back({s->cookie, s->sink});
  using Connections = Enumerator<IEnumConnections, Connection, CONNECTDATA, handOutConnection>;
  *out = ComPtr<IEnumConnections>(new Connections(std::move(connections))).detach();
  return S_OK;
}

HRESULT Connectable::EnumConnectionPoints(IEnumConnectionPoints** out) {
  if (!out) return E_POINTER;
  std::vector<ComPtr<IConnectionPoint>> points;
  // Each reference counts the owner, so the enumerator keeps the whole object alive.
  for (CConnectionPoint* p : connectionPoints()) points.emplace_back(p);
  using Points = Enumerator<IEnumConnectionPoints, ComPtr<IConnectionPoint>, IConnectionPoint*, handOutPoint>;
  *out = ComPtr<IEnumConnectionPoints>(new Points(std::move(points))).detach();
  return S_OK;
}

HRESULT Connectable::FindConnectionPoint(const GUID& iid, IConnectionPoint** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  for (CConnectionPoint* p : connectionPoints()) {
    if (p->GetIID() != iid) continue;
    p->AddRef();
    *out = p;
    return S_OK;
  }
  return E_NOINTERFACE;
}

namespace {

HRESULT findPoint(IUnknown* source, const GUID& iid, ComPtr<IConnectionPoint>& point) {
  if (!source) return E_POINTER;
  ComPtr<IConnectionPointContainer> container;
  if (HRESULT h = source->QueryInterface(IConnectionPointContainer::iid, container.outVoid()); failed(h))
    return h;
  return container->FindConnectionPoint(iid, point.out());
}

}  // namespace

HRESULT advise(IUnknown* source, const GUID& iid, IUnknown* sink, uint32_t* cookie) {
  ComPtr<IConnectionPoint> point;
  if (HRESULT h = findPoint(source, iid, point); failed(h)) return h;
  return point->Advise(sink, cookie);
}

HRESULT unadvise(IUnknown* source, const GUID& iid, uint32_t cookie) {
  ComPtr<IConnectionPoint> point;
  if (HRESULT h = findPoint(source, iid, point); failed(h)) return h;
  return point->Unadvise(cookie);
}

}  // namespace vr
