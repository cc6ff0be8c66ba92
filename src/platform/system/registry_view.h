#pragma once

namespace vr {

// For whoever reads many settings: while it lives, the thread reads them as they were at the first one, and
// nobody looks each time whether the files have changed.
class RegistryView {
 public:
  RegistryView();
  ~RegistryView();
  RegistryView(const RegistryView&) = delete;
};

}  // namespace vr
