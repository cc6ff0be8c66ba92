#pragma once

namespace vr {

// For whoever reads many settings: while a view lives, its thread reads them as they were when it read the
// first, and does not look each time whether the files have changed.
class RegistryView {
 public:
  RegistryView();
  ~RegistryView();
  RegistryView(const RegistryView&) = delete;
};

}  // namespace vr
