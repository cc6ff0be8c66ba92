/*
 * Checks that an object can be asked by name both for its declared members and for the objects of
 * a report. A small class answers the printing status with fixed values, and a client that knows
 * only names reads one member and finds one box.
 */
#include "automation/report/report_body.h"
#include "report/bands/layout_edits.h"
#include "report/objects/drawing_object.h"
#include "served/IPrintingStatus.h"
#include "support/client.h"
#include "support/test_report.h"

using namespace vr;

namespace {
class FewMembers;
}
template <>
struct vr::FaceOf<IPrintingStatus, FewMembers> {
  using type = WithReportMembers<Served<IPrintingStatus, FewMembers>>;
};

namespace {

class FewMembers : public Faces<FewMembers, ServedWrapper, IPrintingStatus> {
 public:
  using Faces::Faces;
  // The 7 differs from the zeros of the other counts, so the test can tell which member answered.
  int32_t NumberOfRecordRead() const { return 7; }
  int32_t NumberOfRecordSelected() const { return 0; }
  int32_t NumberOfRecordPrinted() const { return 0; }
  VRPrintingProgress Progress() const { return vrPrintingNotStarted; }
  int32_t NumberOfPages() const { return 0; }
};

}  // namespace

TEST_CASE("Objects answer by name beside the declared members") {
  TestReport report;
  RDReportObject& box = InsertObject(
      report.definition(),
      std::make_unique<RDBoxObject>(DrawingSpan{&report.details(), {}, &report.details(), {900, 90}},
                                    DrawingPen{}, Color{}),
      report.details(), {0, 0, 900, 90});
  REQUIRE(box.SetName("Frame"));
  const Kept<FewMembers> object = makeKept<FewMembers>(report.document());
  const NamedClient client(*object);
  CHECK(client("NumberOfRecordRead").lVal == 7);
  // The box was named "Frame" and is asked for as "frame", so case does not matter in this lookup.
  CHECK(NamedClient(client("frame")).get() == box.GetIDispatch(false));
  CHECK(client.call("Nobody") == DISP_E_UNKNOWNNAME);
}
