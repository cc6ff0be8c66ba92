// Types whose members are found while the program runs. What was built stays as it is; to change it, build
// again.
#pragma once
#include "platform/com/type_info.h"

namespace vr {

class TypeBuilder {
 public:
  // For `call` see Type::call; members count in the order in which they were added. With null the type can
  // only be read.
  TypeBuilder(std::string name, const GUID& iid, uint8_t kind = TypeDispatch,
              HRESULT (*call)(void* self, uint16_t member, VARIANT* args) = nullptr)
      : name_(std::move(name)), iid_(iid), kind_(kind), call_(call) {}

  void add(TypeMemberDescription);  // its slot does not matter
  void addAll(ITypeInfo&);          // every member of another type
  bool remove(int32_t id);          // a property's get and put go together

  std::shared_ptr<const Type> build() const;
  // A class with this interface, and another one through which it calls its clients.
  std::shared_ptr<const Type> buildClass(std::string_view name, const GUID& clsid,
                                         ITypeInfo* events = nullptr) const;

 private:
  struct Tables;
  std::shared_ptr<Tables> tables(std::string_view className) const;
  std::string name_;
  GUID iid_;
  uint8_t kind_;
  HRESULT (*call_)(void*, uint16_t, VARIANT*);
  std::vector<TypeMemberDescription> members_;
};

}  // namespace vr
