// The values that clients put together for stored procedures.
#include "automation/exports.h"
#include "automation/parameters/parameter_values.h"
#include "support/client.h"

using namespace vr;

namespace {

// Creates the object through an exported factory function and wraps it for calls by name; a failed
// creation ends the test.
NamedClient made(HRESULT (*create)(const GUID&, void**)) {
  ComPtr<IDispatch> object;
  REQUIRE(create(IDispatch::iid, object.outVoid()) == S_OK);
  return NamedClient(object.get());
}

// Walks the list through its enumerator, one item at a time until Next returns something other
// than S_OK. A space follows each text, the last one included.
std::string textsOf(const NamedClient& list) {
  ComPtr<IEnumVARIANT> walk = ComPtr<IUnknown>(Variant(list("_NewEnum")).punkVal).as<IEnumVARIANT>();
  REQUIRE(walk);
  std::string texts;
  for (Variant item; walk->Next(1, item.out(), nullptr) == S_OK;)
    texts += NamedClient(item)("StartValue").text() + " ";
  return texts;
}

}  // namespace

TEST_CASE("Lists of parameter values count from 0, and are walked through") {
  const NamedClient list = made(createParameterValues);
  for (const char* text : {"a", "b", "c"}) {
    const NamedClient value = made(createParameterValue);
    CHECK(value("StartValue").vt == VT_EMPTY);
    CHECK(value.put("StartValue", text) == S_OK);
    CHECK(list.call("Add", {value.get()}) == S_OK);
  }
  CHECK(textsOf(list) == "a b c ");
  CHECK(NamedClient(list("Item", {0}))("StartValue").text() == "a");
  CHECK(list.call("Item", {3}) == DISP_E_BADINDEX);
  // Both ends are checked: -1 here, and 3 for a list of three above. Index 1 then removes "b", the
  // second item.
  CHECK(list.call("Delete", {-1}) == DISP_E_BADINDEX);
  CHECK(list.call("Delete", {1}) == S_OK);
  CHECK(textsOf(list) == "a c ");
  CHECK(list.call("Add", {Variant(static_cast<IDispatch*>(nullptr))}) == E_POINTER);
}

TEST_CASE("A value stays when the variable that a script gave is gone") {
  const NamedClient value = made(createParameterValue);
  for (const char* property : {"StartValue", "EndValue"}) {
    // The variable lives on the heap so that it can be changed and then destroyed while the value
    // still exists. Reading "before" afterwards shows that the put copied the text out of the
    // reference.
    auto variable = std::make_unique<Variant>("before");
    VARIANT reference{};
    reference.vt = VT_BYREF | VT_VARIANT;
    reference.pvarVal = variable.get();
    CHECK(value.put(property, reference) == S_OK);
    *variable = "after";
    variable.reset();
    CHECK(value(property).vt == VT_BSTR);
    CHECK(value(property).text() == "before");
  }
}

TEST_CASE("They keep the library in use") {
  // Holds only if earlier tests have released their objects; otherwise the checks below would
  // prove nothing.
  REQUIRE(canUnloadNow() == S_OK);
  {
    const NamedClient infos = made(createParameterValueInfos), info = made(createParameterValueInfo);
    CHECK(infos.call("Add", {info.get()}) == S_OK);
    CHECK(canUnloadNow() == S_FALSE);
  }
  // Both clients end with the scope, and with them the last hold on the library.
  CHECK(canUnloadNow() == S_OK);
}
