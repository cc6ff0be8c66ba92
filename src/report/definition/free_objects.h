// Charts, pictures and other objects that hang on no row of their section. A row is a horizontal guideline.
#pragma once
#include <cstdint>
#include <vector>

namespace vr {

class RDReportDefinition;
class RDReportObject;
class RDSection;

bool isOnRow(const RDReportObject&);

// While the rows of a report move, such objects keep their distance from the text above them.
class FreeObjects {
 public:
  explicit FreeObjects(const RDReportDefinition&);
  void follow();  // never upwards

 private:
  struct Pair {
    RDSection* section;
    const RDReportObject* text;  // It may be deleted meanwhile.
    RDReportObject* below;
    int32_t gap;
  };
  std::vector<Pair> pairs_;
};

}  // namespace vr
