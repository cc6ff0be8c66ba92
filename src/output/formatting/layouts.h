// What is known of a section before any record: which objects it has, where they lie, and whether they may
// differ from record to record.
#pragma once
#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/base/types.h"

namespace vr {

class RDAreaPair;
class RDReportObject;
class RDSection;

struct PFObjectLayout {
  explicit PFObjectLayout(RDReportObject&);
  bool VariesPerRecord() const { return hasConditionalFormulas || kindVaries || changesVariables; }

  RDReportObject* object;
  bool hasConditionalFormulas;
  // The object can differ by record even without formulas: it may grow, or is a chart, a map, a grid or a
  // subreport.
  bool kindVaries;
  bool mayGrow;
  bool changesVariables;  // by conditional formulas that count, or keep something else for the next object
  bool isCaption;         // a text that is the same for all records
  Rect fullRect;          // with its border
};

class PFSectionLayout {
 public:
  explicit PFSectionLayout(const RDSection&);

  // The objects in drawing order, without lines and boxes, which the page draws.
  const std::vector<PFObjectLayout>& GetObjects() const { return objects_; }
  bool ChangesVariables() const { return changesVariables_; }  // by formulas of its objects, or in subreports

 private:
  std::vector<PFObjectLayout> objects_;
  bool changesVariables_ = false;
};

class PFFormatterObjectLists {
 public:
  const PFSectionLayout& GetSectionLayout(const RDSection& section) {
    return layouts_.try_emplace(&section, section).first->second;
  }
  void Clear() { layouts_.clear(); }

 private:
  std::unordered_map<const RDSection*, PFSectionLayout> layouts_;
};

// The group that a drill-down shows, and the level inside it, print although they are hidden.
class PFDrillDownLevel {
 public:
  void Set(const RDAreaPair*, bool active);
  bool Matches(const RDAreaPair&) const;

 private:
  uint16_t level_ = 0;  // 0: none
};

}  // namespace vr
