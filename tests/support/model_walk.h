// Goes by name to all that a client can reach from one object, as the tables of the object model tell.
#pragma once
#include <functional>
#include <map>
#include <set>

#include "platform/com/com_ptr.h"
#include "platform/com/type.h"
#include "platform/com/variant.h"

namespace vr {

struct ReachedObject {
  std::string path;  // "Report.Sections.Item(3).ReportObjects.Item(1)"
  const Type* type;
  ComPtr<IDispatch> object;

  std::string name() const;                 // "ISection"
  std::string nameOf(const Member&) const;  // "ISection.Height"
  int32_t idOf(const Member&) const;        // what the object answers for its name
  std::span<const Member> members() const { return {type->members, type->count}; }
  std::span<const Arg> argumentsOf(const Member&) const;
};

struct PutValue {
  size_t object;  // its position in the walk
  const Member* member;
  Variant given;
  HRESULT status;
  std::string property;              // "Report.Sections.Item(3) ISection.Height"
  std::string value, before, after;  // as texts, and objects as their names
};

class ModelWalk {
 public:
  ModelWalk() = default;
  ModelWalk(IDispatch* root, std::string name) { Visit(std::move(name), root); }
  void Visit(std::string name, IDispatch* object) { visit(std::move(name), ComPtr<IDispatch>(object)); }
  const std::vector<ReachedObject>& objects() const { return objects_; }

  // The values of all properties, by the object's path and the member's name.
  std::map<std::string, std::string> values() const;
  std::map<std::string, std::string> valuesOf(const ReachedObject&) const;
  // Gives each property another value that it takes. Answers those that took none on any object.
  std::set<std::string> changeAll() const;
  // Gives one property another value, but for the types and members that are left out. The number says which,
  // and each member is as likely as any other. Answers what was put, and how that ended.
  std::string changeOne(uint32_t number, const std::set<std::string>& leftOut) const;

  // Puts values into some properties of each object. So many rounds, from 0, go through all properties, and
  // for each through what its type can hold.
  std::vector<PutValue> PutRound(size_t round, size_t rounds) const;
  // Puts what a walk through an equal report has put.
  HRESULT PutAgain(const PutValue&) const;
  // The types of the library that have properties, and of which no object was reached.
  std::set<std::string> missedTypes() const;

  // Calls each member with zeros and null pointers, past all that checks the arguments of calls by name. What
  // is `left out` is not called.
  using Called = std::function<void(const std::string& member, HRESULT)>;
  void callWithNothing(const std::set<std::string>& leftOut, const Called&) const;

 private:
  void visit(std::string path, ComPtr<IDispatch>);
  void follow(const ReachedObject&, const Member&, std::initializer_list<Variant>, const std::string& name);
  void forEachProperty(const std::function<void(const ReachedObject&, const Member&)>&) const;

  std::vector<ReachedObject> objects_;
  std::set<IUnknown*> seen_;
};

}  // namespace vr
