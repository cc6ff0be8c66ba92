// Enhanced metafiles: drawings recorded as records that any device context can play. Old and placeable
// metafiles are read too.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/base/types.h"

namespace vr {

class CDC;
class Metafile {
 public:
  // Enhanced, old or placeable. An old one does not know its size: the clipboard and files carry it beside
  // it, in hundredths of a millimetre.
  static std::optional<Metafile> read(std::string_view bytes, Size sizeOfOldOne = {});
  const std::string& bytes() const { return bytes_; }  // as an enhanced metafile
  Rect bounds() const;                                 // device units
  Size size() const;                                   // hundredths of a millimetre
  std::string oldFormat() const;                       // for peers that know only that

 private:
  friend class MetafileRecorder;
  friend class CDC;
  std::string bytes_;
};

class MetafileRecorder {
 public:
  // dpi: how finely the context measures. What is drawn in logical units keeps fractions of that anyway.
  explicit MetafileRecorder(Size hundredthsOfMillimetre, std::string_view description = {}, int dpi = 96);
  ~MetafileRecorder();
  CDC& dc();
  Metafile finish();

 private:
  struct State;
  std::unique_ptr<State> s_;
};

}  // namespace vr
