// One object, several interfaces: whoever asks whichever of them gets the same answers.
#include "shape.h"

using namespace vr;

namespace {

// Adds one interface by deriving from the Dual and another through the member notes_, a part that
// shares the identity and the count of its group.
struct Group : Parts<Shape, Dual<IShapeEvents>> {
  struct Notes : Part<Group, IPropertyNotifySink> {
    using Part::Part;
    HRESULT OnChanged(int32_t id) override {
      owner.noted = id;
      return S_OK;
    }
    HRESULT OnRequestEdit(int32_t) override { return S_FALSE; }
  };
  int32_t noted = 0;

 protected:
  void* findPart(const GUID& iid) override {
    // The group's own part is looked up first; any other interface goes on to Parts, and so down
    // to Shape.
    return iid == IPropertyNotifySink::iid ? &notes_ : Parts::findPart(iid);
  }
  Notes notes_{*this};
};

}  // namespace

TEST_CASE("a class over another one answers identity and IDispatch, the other keeps its interfaces") {
  auto* group = new Group;
  ComPtr<IShape> shape(group);
  ComPtr<IShapes> shapes = shape.as<IShapes>();
  ComPtr<IShapeEvents> events = shapes.as<IShapeEvents>();
  ComPtr<IPropertyNotifySink> notes = events.as<IPropertyNotifySink>();
  ComPtr<ISupportErrorInfo> errors = notes.as<ISupportErrorInfo>();
  REQUIRE(errors);
  ComPtr<IUnknown> self = shape.as<IUnknown>();
  CHECK(self == shapes.as<IUnknown>());
  CHECK(self == events.as<IUnknown>());
  CHECK(self == notes.as<IUnknown>());
  CHECK(self == errors.as<IUnknown>());
  CHECK(shape.as<IDispatch>().get() == static_cast<IDispatch*>(events.get()));
  CHECK(errors->InterfaceSupportsErrorInfo(IShapeEvents::iid) == S_OK);
  CHECK(errors->InterfaceSupportsErrorInfo(IShape::iid) == S_FALSE);
  CHECK(notes->OnChanged(7) == S_OK);
  CHECK(group->noted == 7);
  // Six pointers hold the group: shape, shapes, events, notes, errors and self. Those to the part
  // and to the error interface count on it as well.
  CHECK(group->RefCount() == 6);
}
