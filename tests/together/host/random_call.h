// Calls anything that the tables of the object model declare, with arguments that suit it more or less.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "platform/com/com_ptr.h"
#include "platform/com/type.h"
#include "platform/com/variant.h"
#include "together/chance.h"

namespace vr {

class RandomCall {
 public:
  explicit RandomCall(Chance& chance) : chance_(chance) {}

  // Goes from an object to others, and calls something there. Each call is told before it is made, as
  // "ISections.Delete". Throws what fails.
  void Make(IUnknown* from, const std::function<void(const std::string&)>& tell);
  void Forget() { known_.clear(); }

 private:
  ComPtr<IUnknown> call(IUnknown* object, const Type&, const Member&);  // what it gives, if that is an object
  Variant argumentFor(const Type&, const Member&, const Arg&);
  Variant anything(const std::string& topic);
  Variant textFor(const std::string& topic);
  IUnknown* known();
  void keep(const ComPtr<IUnknown>&);

  Chance& chance_;
  std::vector<ComPtr<IUnknown>> known_;  // that earlier calls gave, also of reports that are closed
};

}  // namespace vr
