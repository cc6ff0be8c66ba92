// Who lets go last, on whichever thread, ends an object; and only once.
#include <thread>

#include "platform/base/guid.h"
#include "platform/com/font.h"
#include "platform/com/picture.h"
#include "platform/system/registry.h"
#include "shape.h"
#include "support/folder.h"

using namespace vr;

namespace {

constexpr GUID kShapeClass{"5D1F8A10-7C41-4E0B-9C55-3A1E5A9B0004"};
constexpr ClassEntry kClasses[] = {creatable<Shape>("Shapes.Shape", kShapeClass)};

// A listener that counts its calls, keeps the last position it was told and can run a function
// from within the event. It answers no type information and no names, so events have to reach it
// by id.
class Sink : public Parts<CCmdTarget, IDispatch> {
 public:
  HRESULT GetTypeInfoCount(uint32_t*) override { return E_NOTIMPL; }
  HRESULT GetTypeInfo(uint32_t, uint32_t, ITypeInfo**) override { return E_NOTIMPL; }
  HRESULT GetIDsOfNames(const GUID&, const char16_t* const*, uint32_t, uint32_t, int32_t*) override {
    return E_NOTIMPL;
  }
  HRESULT Invoke(int32_t id, const GUID&, uint32_t, uint16_t, DISPPARAMS* args, VARIANT*, EXCEPINFO*,
                 uint32_t*) override {
    ++calls;
    if (id == 1) place = {args->rgvarg[1].lVal, args->rgvarg[0].lVal};
    if (then) then();
    return S_OK;
  }
  std::atomic<int> calls{0};
  std::pair<int, int> place;
  std::function<void()> then;
};

}  // namespace

// IShapeEvents is a dispatch interface: any IDispatch can listen.
class ShapeSink : public Sink {
 protected:
  // The sink has no IShapeEvents of its own. Its IDispatch is handed out under that id, so a
  // request for the event interface succeeds.
  void* findPart(const GUID& iid) override {
    return iid == IShapeEvents::iid ? Sink::findPart(IDispatch::iid) : Sink::findPart(iid);
  }
};

TEST_CASE("a client creates an object, calls it by name, listens to it and lets go on another thread") {
  registerClasses(kClasses);
  GUID clsid;
  CHECK(CLSIDFromProgID("shapes.SHAPE", &clsid) == S_OK);
  CHECK(canUnloadNow() == S_OK);
  ComPtr<IClassFactory> factory;
  CHECK(CoGetClassObject(clsid, IClassFactory::iid, factory.outVoid()) == S_OK);
  CHECK(canUnloadNow() == S_FALSE);
  ComPtr<IDispatch> shape;
  CHECK(factory->CreateInstance(nullptr, IDispatch::iid, shape.outVoid()) == S_OK);
  // The factory alone holds the library: once it is let go the answer is S_OK again, although the
  // shape still lives.
  factory = nullptr;
  CHECK(canUnloadNow() == S_OK);

  ComPtr<IShape> first = shape.as<IShape>();
  ComPtr<IShapes> second = shape.as<IShapes>();
  ComPtr<IConnectionPointContainer> third = shape.as<IConnectionPointContainer>();
  REQUIRE(first);
  REQUIRE(second);
  REQUIRE(third);
  // COM identifies an object by its IUnknown, so that pointer has to be the same whichever
  // interface is asked.
  CHECK(second.as<IUnknown>() == first.as<IUnknown>());
  CHECK(third.as<IUnknown>() == first.as<IUnknown>());
  CHECK(!shape.as<IFont>());

  auto* sink = new ShapeSink;
  ComPtr<IDispatch> listener(sink);
  uint32_t cookie = 0;
  CHECK(advise(shape.get(), IShapeEvents::iid, listener.get(), &cookie) == S_OK);
  CHECK(putProperty(shape.get(), "name", "Box7") == S_OK);
  Variant name, sum;
  CHECK(getProperty(shape.get(), "Name", name) == S_OK);
  CHECK(name.text() == "Box7");
  // callMethod takes the arguments in reading order; the text 4 is converted, the answer is 3 + 4
  // and the sink is told (3, 4).
  CHECK(callMethod(shape.get(), "move", {3, "4"}, &sum) == S_OK);
  CHECK(sum.lVal == 7);
  CHECK(sink->place == std::pair(3, 4));

  // The other references go first, so that the one moved into the thread is the last and its
  // release ends the shape there.
  first = nullptr;
  second = nullptr;
  third = nullptr;
  CHECK(Shape::alive == 1);
  std::thread([last = std::move(shape)]() mutable { last = nullptr; }).join();
  CHECK(Shape::alive == 0);
  CHECK(sink->RefCount() == 1);

  ComPtr<IFont> font;
  CHECK(createInstance(clsid, font) == E_NOINTERFACE);
  CHECK(Shape::alive == 0);
  CHECK(CoCreateInstance(clsid, listener.get(), IUnknown::iid, shape.outVoid()) == CLASS_E_NOAGGREGATION);
  revokeClasses(kClasses);
  CHECK(createInstance(clsid, shape) == REGDB_E_CLASSNOTREG);
}

TEST_CASE("components of other libraries are created by what the registry says") {
  TestFolder folder;
  useRegistryFiles(folder / "user.txt", folder / "machine.txt");
  constexpr GUID clsid{"C3234CD7-0265-11D3-B7B3-00A0C9A4144A"};
  ComPtr<IPropertyNotifySink> component;
  CHECK(createInstance(clsid, component) == REGDB_E_CLASSNOTREG);
  std::string key = "CLSID\\" + guidText(clsid) + "\\InprocServer32";
  // The class is known now but its library cannot be found, which is a different error from a
  // class that is not registered.
  setRegistryValue(HKEY_CLASSES_ROOT, key, "", "NOTHERE.DLL");
  CHECK(createInstance(clsid, component) == CO_E_DLLNOTFOUND);

  std::string path = modulePath("outside_server");
  setRegistryValue(HKEY_LOCAL_MACHINE, "SOFTWARE\\Vantrel Reports", "LibraryFolders",
                   std::vector{path.substr(0, path.rfind('/'))});
  // The library is registered in capitals with .DLL, while the module is asked for as
  // outside_server; the folder set under LibraryFolders leads to it.
  setRegistryValue(HKEY_CLASSES_ROOT, key, "", "OUTSIDE_SERVER.DLL");
  setRegistryValue(HKEY_CLASSES_ROOT, "Outside.Server\\CLSID", "", guidText(clsid));
  GUID found;
  CHECK(CLSIDFromProgID("Outside.Server", &found) == S_OK);
  CHECK(createInstance(found, component) == S_OK);
  // This component answers S_OK for 7 and S_FALSE for other ids, so the call shows that it was
  // reached.
  CHECK(component->OnChanged(7) == S_OK);
  useRegistryFiles("", "");
}

TEST_CASE("a font or a picture that a client holds keeps the library in use") {
  // held is bound to a temporary that lives until the whole CHECK argument is worked out, so the
  // library is asked while the object still exists.
  const auto isInUse = [](const ComPtr<IUnknown>& held) {
    return held && canUnloadNow() == S_FALSE;
  };
  CHECK(isInUse(OleCreateFontIndirect({}).as<IUnknown>()));
  CHECK(isInUse(OleCreatePicture().as<IUnknown>()));
  CHECK(canUnloadNow() == S_OK);
}

TEST_CASE("owner and client let go at the same moment: the object ends once") {
  struct Proxy : Parts<CCmdTarget, Dual<IShapes>> {
    std::atomic<int>&ended, &holds;
    // Keep is the owner's hold, which LetGo gives up at the end of each round; the references of
    // clients are counted apart from it.
    Proxy(std::atomic<int>& e, std::atomic<int>& h) : ended(e), holds(h) { Keep(); }
    ~Proxy() { ++ended; }
    HRESULT get_Item(VARIANT, IShape**) override { return E_NOTIMPL; }
    HRESULT get_Count(int32_t*) override { return E_NOTIMPL; }
    HRESULT get_NewEnum(IUnknown**) override { return E_NOTIMPL; }
    // holds goes up with a first client reference and down with the last, which may happen more
    // than once in a proxy's life; at the end it must be back at 0.
    void OnFirstReference() override { ++holds; }
    void OnFinalRelease() override {
      --holds;
      Parts::OnFinalRelease();
    }
  };
  std::atomic<int> ended{0}, holds{0};
  std::atomic<Proxy*> next{nullptr};
  constexpr int kRounds = 20000;
  std::thread client([&] {
    for (int i = 0; i < kRounds; ++i) {
      Proxy* mine;
      while (!(mine = next.exchange(nullptr))) std::this_thread::yield();
      static_cast<IShapes*>(mine)->Release();
    }
  });
  for (int i = 0; i < kRounds; ++i) {
    auto* proxy = new Proxy(ended, holds);
    // The client's reference has to be taken before next shows the proxy, since the client may
    // release it at once.
    static_cast<IShapes*>(proxy)->AddRef();
    while (next.load()) std::this_thread::yield();
    next = proxy;
    static_cast<IShapes*>(proxy)->AddRef();  // another client comes and goes
    static_cast<IShapes*>(proxy)->Release();
    // Races with the client's Release; whichever comes last ends the proxy, and ended must not
    // count it twice.
    proxy->LetGo();
  }
  client.join();
  CHECK(ended == kRounds);
  CHECK(holds == 0);
}

TEST_CASE("an owned object outlives its clients until the owner lets go") {
  auto* shape = new Shape;
  shape->Keep();
  { ComPtr<IShape> client(shape); }
  CHECK(Shape::alive == 1);
  {
    ComPtr<IShape> client(shape);
    shape->LetGo();
    CHECK(Shape::alive == 1);
  }
  CHECK(Shape::alive == 0);
}

TEST_CASE("an object that says farewell in its destructor ends once") {
  struct Farewell : Parts<CCmdTarget, IPropertyNotifySink> {
    int& ends;
    explicit Farewell(int& e) : ends(e) {}
    ~Farewell() {
      ++ends;
      // Takes a reference to an object that is already ending. Its release brings the count back
      // to 0 and must not run the destructor again.
      static_cast<void>(ComPtr<IPropertyNotifySink>(this)->OnChanged(0));
    }
    HRESULT OnChanged(int32_t) override { return S_OK; }
    HRESULT OnRequestEdit(int32_t) override { return S_OK; }
  };
  int ends = 0;
  { ComPtr<IPropertyNotifySink> client(new Farewell(ends)); }
  CHECK(ends == 1);
}

TEST_CASE("sinks come and go while they are called") {
  auto* object = new Shape;
  ComPtr<IShape> shape(object);
  ShapeSink* sinks[4];
  uint32_t cookies[4];
  for (int i = 0; i < 3; ++i) {
    sinks[i] = new ShapeSink;
    CHECK(object->moved.Advise(ComPtr<IDispatch>(sinks[i]).get(), &cookies[i]) == S_OK);
  }
  // The first removes itself and the third, and brings a fourth, which is called from the next time on.
  std::vector<int> called(4);
  sinks[3] = new ShapeSink;
  // These references keep the sinks alive after Unadvise, so their counts can still be read at the
  // end.
  ComPtr<IDispatch> keep[4];
  for (int i = 0; i < 4; ++i) keep[i] = ComPtr<IDispatch>(sinks[i]);
  sinks[0]->then = [&] {
    CHECK(object->moved.Unadvise(cookies[0]) == S_OK);
    CHECK(object->moved.Unadvise(cookies[2]) == S_OK);
    CHECK(object->moved.Advise(keep[3].get(), &cookies[3]) == S_OK);
  };
  CHECK(callMethod(shape.get(), "Move", {1, 2}) == S_OK);
  CHECK(callMethod(shape.get(), "Move", {1, 2}) == S_OK);
  for (int i = 0; i < 4; ++i) called[i] = sinks[i]->calls;
  // The first Move calls sinks 0 and 1; sink 2 is removed before its turn and sink 3 comes too
  // late. The second Move calls 1 and 3.
  CHECK(called == std::vector{1, 2, 0, 1});
  CHECK(object->moved.Unadvise(cookies[0]) == CONNECT_E_NOCONNECTION);

  ComPtr<IConnectionPointContainer> container;
  CHECK(object->moved.GetConnectionPointContainer(container.out()) == S_OK);
  ComPtr<IEnumConnectionPoints> points;
  CHECK(container->EnumConnectionPoints(points.out()) == S_OK);
  ComPtr<IConnectionPoint> point;
  CHECK(points->Next(1, point.out(), nullptr) == S_OK);
  CHECK(point.get() == &object->moved);
  ComPtr<IEnumConnections> connections;
  CHECK(point->EnumConnections(connections.out()) == S_OK);
  CONNECTDATA data[3];
  uint32_t got = 0;
  CHECK(connections->Next(3, data, &got) == S_FALSE);
  CHECK(got == 2);
  CHECK(data[0].cookie == cookies[1]);
  // Next hands each sink out with a reference that the caller has to release.
  for (uint32_t i = 0; i < got; ++i) data[i].sink->Release();
}

TEST_CASE("sinks are advised and called from several threads") {
  auto* object = new Shape;
  ComPtr<IShape> shape(object);
  std::atomic<bool> done{false};
  std::thread calls([&] {
    while (!done) static_cast<void>(callMethod(shape.get(), "Move", {1, 2}));
  });
  std::vector<std::thread> clients;
  for (int t = 0; t < 3; ++t)
    clients.emplace_back([&] {
      for (int i = 0; i < 2000; ++i) {
        ComPtr<IDispatch> sink(new ShapeSink);
        uint32_t cookie = 0;
        CHECK(object->moved.Advise(sink.get(), &cookie) == S_OK);
        CHECK(object->moved.Unadvise(cookie) == S_OK);
      }
    });
  for (auto& c : clients) c.join();
  // Set after the clients are joined, so events are fired all the while they come and go; without
  // it the calling thread would not end.
  done = true;
  calls.join();
  CHECK(!object->moved.hasSinks());
}
