// Tells at once whether a list has a field of a name, in any letter case. Which of several namesakes is meant
// the list knows best: the index only remembers its answer.
#pragma once
#include <string>
#include <string_view>
#include <unordered_map>

#include "report/fields/field_kinds.h"

namespace vr {

class FieldNameIndex {
 public:
  struct Namesakes {
    size_t count = 0;
    mutable RDFieldDefinition* first = nullptr;  // Null if it has not been looked up since they changed.
  };
  using Entry = std::pair<const std::string, Namesakes>;  // stays in its place until the last one is removed

  Entry& Add(std::string name, RDFieldDefinition&);
  void Remove(Entry&);
  const Namesakes* Find(std::string_view name) const;
  // Call it after the list has got another order: then another of several namesakes may be the first.
  void ForgetOrder();

 private:
  struct Hash {
    using is_transparent = void;
    size_t operator()(std::string_view) const;
  };
  struct Equal {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const { return a == b || sameFieldName(a, b); }
  };
  std::unordered_map<std::string, Namesakes, Hash, Equal> entries_;
};

}  // namespace vr
