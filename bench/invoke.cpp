// A method call by dispatch id, against a call of the same function that libffi puts together.
#include <dlfcn.h>
#include <ffi.h>

#include <chrono>
#include <cstdio>

#include "platform/com/object.h"
#include "platform/com/type_table.h"

using namespace vr;

namespace {

// Calls one method two million times a run, first through Invoke with its dispatch id and then
// through libffi. Constant tables describe the interface, and its Type holds the function that
// turns an array of variants into the virtual call. Target adds up its arguments, and main
// compares the sums of the two series to see that both delivered the same values.
struct ITarget : IDispatch {
  static constexpr GUID iid{"5D1F8A10-7C41-4E0B-9C55-3A1E5A9B0010"};
  static const Type type;
  virtual HRESULT Place(int32_t left, double scale, int32_t top) = 0;

 protected:
  ~ITarget() = default;
};

constexpr char kTexts[] = "\0ITarget\0Place\0left\0scale\0top";
// The order is that of the parameters of Place, and the call function of the type relies on it and
// on these variant types.
constexpr Arg kArgs[] = {{textAt(kTexts, "left"), VT_I4, 0, ArgIn},
                         {textAt(kTexts, "scale"), VT_R8, 0, ArgIn},
                         {textAt(kTexts, "top"), VT_I4, 0, ArgIn}};
// 0x66 is the dispatch id that main hands to Invoke.
constexpr Member kMembers[] = {{textAt(kTexts, "Place"), 0x66, 0, 0, 3, MemberCall}};
constexpr auto kIndex = indexOf(kMembers, kTexts);
// Only the address is needed here, so the type can be defined further down, where it points back
// to the library.
const Type* const kTypes[] = {&ITarget::type};
constexpr TypeLibrary kLibrary{.count = 1, .texts = kTexts, .args = kArgs, .types = kTypes};

class Target : public Parts<CCmdTarget, Dual<ITarget>> {
 public:
  HRESULT Place(int32_t left, double scale, int32_t top) override {
    // The scale 1.5 counts as 1, so call i adds i + 3. A run adds up to about two million million,
    // too much for 32 bits.
    sum += left + int64_t(scale) + top;
    return S_OK;
  }
  int64_t sum = 0;
};

// libffi calls plain functions, so the object comes as the first argument and the virtual call is
// made in here.
int32_t place(ITarget* target, int32_t left, double scale, int32_t top) {
  return int32_t(target->Place(left, scale, top));
}

constexpr int kCalls = 2000000;
template <class Call>
double secondsOf(Call call) {  // the best of several runs
  double best = 1e9;
  for (int run = 0; run < 9; ++run) {
    auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < kCalls; ++i) call(i);
    best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
  return best;
}

}  // namespace

const Type ITarget::type{
    .iid = ITarget::iid,
    .name = textAt(kTexts, "ITarget"),
    .kind = TypeDual,
    .count = std::size(kMembers),
    .members = kMembers,
    .call = [](void* self, uint16_t,
               VARIANT* a) { return static_cast<ITarget*>(self)->Place(a[0].lVal, a[1].dblVal, a[2].lVal); },
    .library = &kLibrary,
    .index = kIndex.slots};

int main() {
  Target called;
  ITarget* target = &called;
  double ours = secondsOf([&](int i) {
    // By the convention of DISPPARAMS the last parameter comes first, so i goes to top and 2 to
    // left. libffi passes them the other way round, which leaves the sum the same.
    VARIANT args[3];
    args[0].vt = VT_I4;
    args[0].lVal = i;
    args[1].vt = VT_R8;
    args[1].dblVal = 1.5;
    args[2].vt = VT_I4;
    args[2].lVal = 2;
    DISPPARAMS given{args, nullptr, 3, 0};
    // The result is not looked at; a call that failed would show in the sums.
    static_cast<void>(target->Invoke(0x66, GUID(), 0, DISPATCH_METHOD, &given, nullptr, nullptr, nullptr));
  });
  // Reset, so that the second series starts from zero as well.
  int64_t sum = std::exchange(called.sum, 0);

  void* library = dlopen("libffi.so.8", RTLD_NOW);
  if (!library) {
    fprintf(stderr, "%s\n", dlerror());
    return 1;
  }
  auto prepare = reinterpret_cast<decltype(&ffi_prep_cif)>(dlsym(library, "ffi_prep_cif"));
  auto call = reinterpret_cast<decltype(&ffi_call)>(dlsym(library, "ffi_call"));
  // libffi's type descriptions are variables of the library, so they are looked up like its
  // functions.
  auto type = [&](const char* name) {
    return static_cast<ffi_type*>(dlsym(library, name));
  };
  ffi_type* types[] = {type("ffi_type_pointer"), type("ffi_type_sint32"), type("ffi_type_double"),
                       type("ffi_type_sint32")};
  ffi_cif signature;
  if (prepare(&signature, FFI_DEFAULT_ABI, 4, type("ffi_type_sint32"), types) != FFI_OK) return 1;
  double theirs = secondsOf([&](int i) {
    int32_t left = i, top = 2;
    double scale = 1.5;
    // libffi wants the address of each value, even of the target, which is itself a pointer.
    void* args[] = {&target, &left, &scale, &top};
    // Small integer results are widened to ffi_arg, so an int32_t here could be overrun.
    ffi_arg result;
    call(&signature, FFI_FN(place), &result, args);
  });
  if (sum != called.sum) {
    fprintf(stderr, "the calls did not reach the function alike\n");
    return 1;
  }
  printf("bench invoke ratio %.2f (ours %.4f s, libffi %.4f s)\n", theirs / ours, ours, theirs);
}
