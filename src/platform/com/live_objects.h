// Objects of a client that a text can name, such as the location of a table that lies in the client's record
// set. The name is a number, "0x2a", that is never used again: one that is stored, or made up, finds nothing.
#pragma once
#include <string>

#include "platform/com/com_ptr.h"

namespace vr {

class LiveObject {
 public:
  explicit LiveObject(IUnknown&);  // Holds the object, and lets it be found, for as long as it lives.
  LiveObject(const LiveObject&) = delete;
  ~LiveObject();
  std::string GetName() const;
  uint32_t GetNumber() const { return number_; }
  static ComPtr<IUnknown> Find(std::string_view name);  // This and the next answer null when there is none.
  static ComPtr<IUnknown> Find(uint32_t number);

 private:
  uint32_t number_;
};

}  // namespace vr
