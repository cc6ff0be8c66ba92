// The object behind the test's interfaces. It notes what reaches it.
#pragma once
#include <atomic>
#include <string>

#include "platform/com/class_factory.h"
#include "platform/com/connection.h"
#include "platform/com/dispatch.h"
#include "platform/com/enumerator.h"
#include "platform/com/error_info.h"
#include "shapes.h"

// One object plays both roles: as IShapes it is a collection whose single item is itself, as
// IShape it is that item. The methods overwrite `calls` or hand out fixed values, so a test can
// read back what came through the call tables.
class Shape : public vr::Parts<vr::CCmdTarget, vr::Dual<IShape>, vr::Dual<IShapes>, vr::Connectable> {
 public:
  // Counts constructions less destructions over the whole program. A test that expects 0 therefore
  // also needs earlier tests to have released their shapes.
  static inline std::atomic<int> alive{0};
  Shape() { ++alive; }
  ~Shape() { --alive; }

  vr::HRESULT get_Name(vr::BSTR* result) override {
    *result = vr::SysAllocString(name);
    return vr::S_OK;
  }
  // Three texts pick a way to fail: "taken" returns a status with error details, "thrown" throws,
  // "unbuilt" returns a bare status. In these cases `name` keeps its old value.
  vr::HRESULT put_Name(vr::BSTR text) override {
    if (vr::textOf(text) == "taken")
      return vr::raiseError(vr::hresult(0x80047AB2),
                            {IShape::iid, "Invalid Name.", "Shapes", "shapes.hlp", 7});
    if (vr::textOf(text) == "thrown") throw vr::COleDispatchException(5, "Thrown.");
    if (vr::textOf(text) == "unbuilt") return vr::E_NOTIMPL;
    name = vr::textOf(text);
    return vr::S_OK;
  }
  vr::HRESULT get_Kind(ShapeKind* result) override {
    *result = kind;
    return vr::S_OK;
  }
  vr::HRESULT put_Kind(ShapeKind k) override {
    kind = k;
    return vr::S_OK;
  }
  // Writes the sum before the sinks are told, so 3 and 4 give 7 even if a sink fails; the status
  // returned is that of the notification.
  vr::HRESULT Move(int32_t left, int32_t top, double scale, int32_t* result) override {
    calls = "Move " + std::to_string(left) + " " + std::to_string(top) + " " + vr::Variant(scale).text();
    *result = left + top;
    return moved.notify<vr::IDispatch>([&](vr::IDispatch& sink) {
      // Member 1 is `Moved` in kEvents, which takes left and top but no scale.
      return vr::callMember(&sink, 1, vr::DISPATCH_METHOD, {left, top});
    });
  }
  vr::HRESULT Label(vr::BSTR text, vr::VARIANT style, int32_t angle) override {
    calls = "Label " + vr::textOf(text) + " " + std::to_string(style.vt) + " " + std::to_string(angle);
    return vr::S_OK;
  }
  vr::HRESULT Join(IShape* other) override {
    vr::Bstr text;
    if (other) static_cast<void>(other->get_Name(text.out()));
    calls = other ? "Join " + text.text() : "Join nothing";
    return vr::S_OK;
  }
  vr::HRESULT Measure(vr::VARIANT_BOOL* exact, vr::BSTR* unit, double* result) override {
    // Must run before the flip below, since `exact` carries a value in as well as out.
    calls = *exact ? "Measure exactly" : "Measure";
    *exact = !*exact ? vr::VARIANT_TRUE : vr::VARIANT_FALSE;
    // The old string is freed before it is replaced, so on entry `unit` must point to null or to a
    // string the caller gives up.
    vr::SysFreeString(*unit);
    *unit = vr::SysAllocString("twips");
    *result = 1.5;
    return vr::S_OK;
  }
  vr::HRESULT get_Parent(IShapes** result) override {
    *result = this;
    // The caller receives a reference of its own and has to release it.
    AddRef();
    return vr::S_OK;
  }

  vr::HRESULT get_Item(vr::VARIANT index, IShape** result) override {
    *result = nullptr;
    vr::Variant number;
    // The index may be anything that converts to a whole number, such as the text "1"; a result
    // other than 1 is refused and leaves `result` null.
    if (failed(vr::VariantChangeType(&number, &index, 0, vr::VT_I4)) || number.lVal != 1)
      return vr::DISP_E_BADINDEX;
    *result = this;
    AddRef();
    return vr::S_OK;
  }
  vr::HRESULT get_Count(int32_t* result) override {
    *result = 1;
    return vr::S_OK;
  }
  vr::HRESULT get_NewEnum(vr::IUnknown** result) override {
    *result = vr::enumerate({vr::Variant(static_cast<IShape*>(this))}).detach();
    return vr::S_OK;
  }

  std::string name = "Box1", calls;
  ShapeKind kind = shapeBox;
  vr::CConnectionPoint moved{*this, IShapeEvents::iid};

 protected:
  std::vector<vr::CConnectionPoint*> connectionPoints() override { return {&moved}; }
};
