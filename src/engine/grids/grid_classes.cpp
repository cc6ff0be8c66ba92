// The classes that archives and the clipboard name.
#include "engine/grids/object/cross_tab_object.h"
#include "olap/cubes/cube_fields.h"

namespace vr {
namespace {

struct ArchivedRow : RDCrossTabGroup {
  ArchivedRow() : RDCrossTabGroup(Axis::Rows) {}
};
struct ArchivedColumn : RDCrossTabGroup {
  ArchivedColumn() : RDCrossTabGroup(Axis::Columns) {}
};

constexpr ArchivedClass kGridClasses[] = {
    archived<RDCrossTabObject>("RDCrossTabObject"),
    archived<ArchivedRow>("RDCrossTabRow"),
    archived<ArchivedColumn>("RDCrossTabColumn"),
    archived<RDCrossTabCell>("RDCrossTabCell"),
};

}  // namespace

void registerGridClasses() {
  registerArchivedClasses(kGridClasses);
  registerCubeClasses();
}

}  // namespace vr
