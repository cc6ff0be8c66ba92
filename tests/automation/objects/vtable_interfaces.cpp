// Interfaces without IDispatch have tables too, by which a test can walk them.
#include "platform/base/text.h"
#include "served/IDArea.h"
#include "served/IDSection.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Stands in for a served area and counts its calls, so that the test can tell whether the right
// method was reached.
class Area : public Faces<Area, ServedWrapper, IDArea> {
 public:
  using Faces::Faces;
  void showHideArea() { ++calls; }
  int calls = 0;
};

}  // namespace

TEST_CASE("Members of an interface without IDispatch are called by name") {
  TestReport report;
  const Kept<Area> area = makeKept<Area>(report.document());
  // The call goes through this interface pointer, not through the class, so it must take the path
  // by the table.
  void* face = area->GetInterface(IDArea::iid, false);
  const char16_t* name[] = {u"ShowHideArea"};
  int32_t id = 0;
  REQUIRE(idsOfNames(IDArea::type, name, 1, &id) == S_OK);
  DISPPARAMS none{};
  CHECK(invoke(IDArea::type, face, id, DISPATCH_METHOD, &none, nullptr, nullptr, nullptr) == S_OK);
  CHECK(area->calls == 1);

  // A member's place in the list must equal its slot, without gaps.
  for (uint32_t i = 0; i < IDSection::type.count; ++i) CHECK(IDSection::type.members[i].slot == i);
}
