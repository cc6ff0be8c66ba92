// Grids as an older report's archive holds them: a writer for their objects, which need no bodies of their
// own. Lengths that tests do not look at are multiples of 100.
#pragma once
#include "framework/objects/archived_class.h"
#include "support/stored.h"
#include "support/test_report.h"

namespace vr {

class OlderGridWriter {
 protected:
  void words(std::initializer_list<uint16_t> all) {
    for (uint16_t word : all) must(out_->WriteWord(word));
  }
  void longs(std::initializer_list<int32_t> all) {
    for (int32_t number : all) must(out_->WriteLong(number));
  }
  void object(const CObject* one) { must(out_->WriteObject(one)); }
  void begin(CObject& one, const char* className, uint16_t version = 1280) {
    must(out_->WriteClass(*findArchivedClass(className)));
    out_->MapObject(&one);
    words({version});
  }
  // What all report objects have, and then the version of the grid's own part.
  void beginGrid(const char* className, uint16_t version) {
    begin(grid_, className);
    begin(container_, "RDSectionContainerRef");
    object(&section_);
    longs({300, 200});                     // where it stands
    longs({0, 0, 1000, 800, 0, 0, 0, 0});  // no connections; size and insets
    words({0, 0});                         // no format, no border
    words({version});
  }

  QMArchive* out_ = nullptr;
  CObject section_, grid_, container_, cell_, row_, column_;
};

}  // namespace vr
