// A script is read or refused; what is read can be laid out in any size without controls that overlap.
#include "platform/res/resource.h"

#include <cstdlib>

#include "platform/base/error.h"
#include "platform/res/check.h"

using namespace vr;

static void mustBePlaced(const DialogTemplate& dialog) {
  if (!misplacedControls(dialog).empty()) abort();
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  Resources r;
  try {
    r.add({reinterpret_cast<const char*>(bytes), size}, "/nowhere/fuzz.res");
  } catch (const CResourceException&) {
  }
  r.check();
  for (uint16_t id = 1; id < 10; ++id) try {  // those of the seeds
      const DialogTemplate* found = r.dialog(id);
      if (!found) continue;
      mustBePlaced(*found);
      DialogTemplate dialog = *found;
      DialogLayout layout = layoutDialog(dialog, {int(size % 700), int(size % 300)},
                                         [](std::string_view text) { return int(text.size() * 7); });
      dialog.units = layout.units;
      for (size_t i = 0; i < dialog.controls.size(); ++i) dialog.controls[i].units = layout.controls[i];
      mustBePlaced(dialog);
    } catch (const CResourceException&) {
    }
  return 0;
}
