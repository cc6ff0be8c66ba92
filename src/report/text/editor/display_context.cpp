#include "report/text/editor/display_context.h"

#include "framework/draw/draw_context.h"
#include "platform/system/thread.h"

namespace vr {
namespace {

struct Display {
  CDC device = CDC::forMeasuring();
  QMDrawContext context{device};
};

}  // namespace

QMDrawContext& QMDisplayDC() {
  static auto& ofThreads = *new PerThread<Display>;  // Never deleted, since texts may outlive static objects.
  if (!ofThreads.get()) ofThreads.set(std::make_shared<Display>());
  return ofThreads.get()->context;
}

}  // namespace vr
