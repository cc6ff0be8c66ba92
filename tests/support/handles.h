// Objects of this process as programs hold them: by the generated handles of client/.
#pragma once
#include "client/handle.h"
#include "platform/com/connection.h"

namespace vr {

template <class H>
H handleOf(CCmdTarget& object) {
  ComPtr<typename H::Interface> found;
  client::check(object.ExternalQueryInterface(H::Interface::iid, found.outVoid()));
  return H(found);
}

// How a call ends: "" if it succeeds, the message of a described failure, or the name of a plain one.
inline std::string failureOf(const std::function<void()>& call) {
  constexpr std::pair<HRESULT, const char*> kPlain[] = {{E_ACCESSDENIED, "E_ACCESSDENIED"},
                                                        {E_INVALIDARG, "E_INVALIDARG"},
                                                        {E_NOTIMPL, "E_NOTIMPL"},
                                                        {E_POINTER, "E_POINTER"},
                                                        {DISP_E_BADINDEX, "DISP_E_BADINDEX"}};
  try {
    call();
  } catch (const client::Failure& failure) {
    for (auto [status, name] : kPlain)
      if (failure.status == status) return name;
    return failure.what();
  }
  return "";
}

}  // namespace vr
