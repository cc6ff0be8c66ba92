// From model/*.vri through the generated tables to a client that knows only IDispatch.
#include "model/IApplication.h"
#include "model/IReport.h"
#include "model/library.h"
#include "platform/base/text.h"
#include "platform/com/dispatch.h"
#include "platform/com/object.h"
#include "platform/com/type_info.h"
#include "platform/system/library.h"
#include "support/folder.h"

using namespace vr;

namespace {

// Notes which member was called, and with what.
class Application : public Parts<CCmdTarget, Dual<IApplication>> {
 public:
  // Starts empty and is cleared before each case of the call test, so a call that fails before it
  // reaches the object leaves "" here.
  std::string called;

  // Reports S_OK with a null report: the tests look only at the noted text, and a caller gets a
  // defined pointer.
  HRESULT OpenReport(BSTR file, VARIANT method, IReport** report) override {
    *report = nullptr;
    return note("OpenReport", file, {method});
  }
  HRESULT CanClose(VARIANT_BOOL* can) override { return answer(VARIANT_TRUE, can); }
  HRESULT LogOnServer(BSTR dll, BSTR server, VARIANT database, VARIANT user, VARIANT password) override {
    return note("LogOnServer", dll, {Variant(textOf(server)), database, user, password});
  }
  HRESULT LogOffServer(BSTR dll, BSTR server, VARIANT database, VARIANT user, VARIANT password) override {
    return note("LogOffServer", dll, {Variant(textOf(server)), database, user, password});
  }
  HRESULT SetMorePrintEngineErrorMessages(VARIANT_BOOL) override { return E_NOTIMPL; }
  HRESULT SetMatchLogOnInfo(VARIANT_BOOL on) override { return note("SetMatchLogOnInfo", nullptr, {on}); }
  HRESULT NewReport(IReport**) override { return E_NOTIMPL; }
  HRESULT GetVersion(int16_t* version) override { return answer(0x0805, version); }
  HRESULT LogOnServerEx(BSTR, BSTR, VARIANT, VARIANT, VARIANT, VARIANT, VARIANT) override {
    return E_NOTIMPL;
  }
  HRESULT LogOnServerWithPrivateInfo(BSTR, VARIANT) override { return E_NOTIMPL; }

 private:
  // Writes the member's name, the first text and then each further argument. One with VT_ERROR,
  // which is how Automation passes an optional argument that was left out, becomes " -". So dll,
  // server and user alone give "LogOnServer pdsodbc.dll north - sa -", with dashes for database
  // and password.
  HRESULT note(const char* member, BSTR first, std::initializer_list<Variant> others) {
    called = std::string(member) + " " + textOf(first);
    for (auto& v : others) called += v.vt == VT_ERROR ? " -" : " " + v.text();
    return S_OK;
  }
};

// Calls by names alone; what stands without one is given by position, in the declared order.
struct Given {
  std::u16string name;
  Variant value;
};
// Lays arguments out as DISPPARAMS wants them: the named ones first, then the positional ones from
// last to first. For LogOffServer with "a.dll", pPassword "x" and 12, the values become "x", 12,
// "a.dll", with one id for the name.
HRESULT call(IDispatch& object, const std::u16string& member, std::vector<Given> given,
             uint32_t* badArgument = nullptr, Variant* result = nullptr) {
  // The partition must be stable: the positional arguments have to keep their order for the
  // reversal below to be right.
  std::stable_partition(given.begin(), given.end(), [](auto& g) { return !g.name.empty(); });
  // The member's own name leads the list, because GetIDsOfNames reads the first name as the member
  // and the others as its parameters. Hence ids[0] is the member and the ids from 1 on belong to
  // the named values.
  std::vector<const char16_t*> names = {member.c_str()};
  for (auto& g : given)
    if (!g.name.empty()) names.push_back(g.name.c_str());
  // names.size() - 1 is the number of named arguments, so only what follows them is turned round.
  std::reverse(given.begin() + ptrdiff_t(names.size() - 1), given.end());
  std::vector<VARIANT> values;
  for (auto& g : given) values.push_back(g.value);
  std::vector<int32_t> ids(names.size());
  // A misspelt member or parameter ends here, before Invoke, and badArgument keeps what the caller
  // put into it.
  if (HRESULT h = object.GetIDsOfNames(GUID(), names.data(), uint32_t(names.size()), 0, ids.data());
      failed(h))
    return h;
  DISPPARAMS arguments{values.data(), ids.data() + 1, uint32_t(values.size()), uint32_t(ids.size() - 1)};
  return object.Invoke(ids[0], GUID(), 0, DISPATCH_METHOD, &arguments, result ? result->out() : nullptr,
                       nullptr, badArgument);
}

// A parameter whose type has a description of its own, such as an interface, gives that type's
// name. Otherwise the plain variant type decides, with VT_BYREF masked out, so that a result
// handed back through a pointer is named like its value.
std::string typeName(const ArgumentDescription& a) {
  TypeAttributes meaning;
  if (a.meaning && succeeded(a.meaning->GetTypeAttr(meaning))) return meaning.name;
  switch (a.type & ~VT_BYREF) {
    case VT_BSTR: return "BSTR";
    case VT_VARIANT: return "VARIANT";
    case VT_BOOL: return "VARIANT_BOOL";
    case VT_I2: return "short";
  }
  return "other";
}

}  // namespace

TEST_CASE("a client that knows only IDispatch lists the members of an application") {
  ComPtr<IDispatch> application(static_cast<IApplication*>(new Application));
  ComPtr<ITypeInfo> type;
  REQUIRE(application->GetTypeInfo(0, 0, type.out()) == S_OK);
  std::vector<std::string> members;
  TypeMemberDescription m;
  // The first index that GetFuncDesc refuses ends the list, so no count is needed beforehand.
  for (uint32_t i = 0; succeeded(type->GetFuncDesc(i, m)); ++i) {
    std::string line = m.name;
    for (auto& a : m.arguments) line += ", " + a.name + (a.flags & ArgOptional ? "? " : " ") + typeName(a);
    // Only members with a result get an arrow, which is why CanClose has one and LogOnServer has
    // none.
    members.push_back(m.result.type == VT_VOID ? line : line + " -> " + typeName(m.result));
  }
  const std::string logOn =
      ", pDllName BSTR, pServerName BSTR, pDatabaseName? VARIANT, pUserID? VARIANT"
      ", pPassword? VARIANT";
  CHECK(members == std::vector<std::string>{
                       "OpenReport, pFileName BSTR, OpenMethod? VARIANT -> IReport",
                       "CanClose -> VARIANT_BOOL",
                       "LogOnServer" + logOn,
                       "LogOffServer" + logOn,
                       "SetMorePrintEngineErrorMessages, bl VARIANT_BOOL",
                       "SetMatchLogOnInfo, bl VARIANT_BOOL",
                       "NewReport -> IReport",
                       "GetVersion -> short",
                       "LogOnServerEx" + logOn + ", pServerType? VARIANT, pConnectionString? VARIANT",
                       "LogOnServerWithPrivateInfo, pDllName BSTR, privateInfo VARIANT",
                   });
}

TEST_CASE("it calls them by name: in any letter case, out of order, with some left out") {
  auto* object = new Application;
  // The plain pointer is kept to read what was called; the ComPtr holds the reference that keeps
  // the object alive.
  ComPtr<IDispatch> application(static_cast<IApplication*>(object));
  // An object stands where pServerName wants a text. Of the three values given, "sales" is 0, this
  // one 1 and "a.dll" 2 once they are reversed, hence the 1 expected as the bad argument.
  Variant thing(static_cast<IDispatch*>(application.get()));
  struct {
    std::u16string member;
    std::vector<Given> given;
    HRESULT status;
    uint32_t badArgument;  // counts from the last one given
    const char* called;
  } cases[] = {
      {u"openreport", {{u"", "a.rpt"}}, S_OK, 99, "OpenReport a.rpt -"},
      {u"LOGONSERVER",
       {{u"puserid", "sa"}, {u"PSERVERNAME", "north"}, {u"pDllName", "pdsodbc.dll"}},
       S_OK,
       99,
       "LogOnServer pdsodbc.dll north - sa -"},
      {u"LogOffServer",
       {{u"", "a.dll"}, {u"pPassword", "x"}, {u"", 12}},
       S_OK,
       99,
       "LogOffServer a.dll 12 - - x"},
      {u"LogOnServr", {}, DISP_E_UNKNOWNNAME, 99, ""},
      {u"LogOnServer", {{u"pServer", "north"}}, DISP_E_UNKNOWNNAME, 99, ""},
      {u"LogOnServer", {{u"", "a.dll"}}, DISP_E_PARAMNOTOPTIONAL, 99, ""},
      {u"LogOnServer", {{u"", "a.dll"}, {u"", thing}, {u"", "sales"}}, DISP_E_TYPEMISMATCH, 1, ""},
      {u"SetMatchLogOnInfo", {{u"BL", "perhaps"}}, DISP_E_TYPEMISMATCH, 0, ""},
  };
  for (auto& c : cases) {
    CAPTURE(fromUtf16(c.member));
    object->called.clear();
    // No case expects a real position of 99, so finding it afterwards shows that nothing was
    // written.
    uint32_t badArgument = 99;
    CHECK(call(*application, c.member, c.given, &badArgument) == c.status);
    CHECK(badArgument == c.badArgument);
    CHECK(object->called == c.called);
  }
  Variant version;
  CHECK(call(*application, u"getVersion", {}, nullptr, &version) == S_OK);
  CHECK(version.iVal == 0x0805);
}

TEST_CASE("every member of every interface is found by its name and by its id") {
  // Static, because a lambda that becomes a plain function pointer cannot capture a local
  // variable.
  static uint16_t reached;
  size_t interfaces = 0, classes = 0;
  for (uint32_t t = 0; t < modelLibrary.count; ++t) {
    const Type& type = *modelLibrary.types[t];
    classes += type.kind == TypeCoClass;
    if (type.kind != TypeDual && type.kind != TypeDispatch) continue;
    ++interfaces;
    // Works on a copy, so that the shared table of the library keeps its real call function.
    Type probe = type;  // its calls only tell that they came
    probe.call = [](void*, uint16_t member, VARIANT*) {
      reached = member;
      // A status that tells a call that came through from one that invoke turned down on its own.
      return E_ABORT;
    };
    for (uint16_t i = 0; i < type.count; ++i) {
      const Member& m = type.members[i];
      std::string name = modelLibrary.texts + m.name;
      CAPTURE(std::string(modelLibrary.texts + type.name) + " " + name);
      // Looking the name up in capitals also proves that letter case does not matter.
      for (char& c : name) c = char(toupper(c));
      std::u16string wide = toUtf16(name);
      const char16_t* names[] = {wide.c_str()};
      int32_t id = 0;
      CHECK(idsOfNames(type, names, 1, &id) == S_OK);
      CHECK(id == m.id);

      VARIANT values[16]{};  // zeros of the declared types
      // Arguments passed by reference all point into this one block, which is enough since the
      // probe does not touch them.
      int64_t place[4]{};
      DISPPARAMS given{values, nullptr, 0, 0};
      // Goes from the last parameter to the first, the order of DISPPARAMS. The test compares
      // before it decrements, so the unsigned counter ends properly at 0 and a member without
      // parameters skips the loop.
      for (uint8_t a = m.args; a-- > 0;) {
        const Arg& arg = modelLibrary.args[m.firstArg + a];
        // A result is not among the arguments that a caller gives.
        if (arg.flags & ArgResult) continue;
        VARIANT& value = values[given.cArgs++];
        value.vt = arg.type;
        if (arg.type & VT_BYREF) value.byref = place;
      }
      // Indexed by the member's kind, so the order here has to match the numbering of the kinds.
      constexpr uint16_t kFlags[] = {DISPATCH_METHOD, DISPATCH_PROPERTYGET, DISPATCH_PROPERTYPUT,
                                     DISPATCH_PROPERTYPUTREF};
      // Reset for each member, so that an index left by the one before cannot pass for this one.
      reached = 0xFFFF;
      CHECK(invoke(probe, nullptr, m.id, kFlags[m.kind], &given, nullptr, nullptr, nullptr) == E_ABORT);
      CHECK(reached == i);
    }
  }
  // These totals change whenever the model gains or loses an interface or a class.
  CHECK(interfaces == 67);
  CHECK(classes == 63);
}

TEST_CASE("every generated header compiles alone") {
  std::string generated = moduleFolder() + "/../generated";
  // "sh" fills $0, so $1 is the generated folder and $2 the sources. xargs hands the headers to
  // eight compilers at a time, twelve to each. Every header is still a translation unit of its
  // own, so one that lacks an include cannot borrow it from its neighbour.
  outputOf({"sh", "-c",
            "cd \"$1\"/model && printf '%s\\n' *.h | xargs -P 8 -n 12 c++ -std=c++20 -w -fsyntax-only "
            "-I\"$2\" -I\"$1\"",
            "sh", generated, sourceFolder() + "/src"});
}
