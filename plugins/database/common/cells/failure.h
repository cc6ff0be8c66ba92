// How our drivers fail: they throw, and the entry point that was called answers the code and the text.
#pragma once
#include <memory>
#include <stdexcept>
#include <string>
#include <utility>

#include "database/drivers/driver_api.h"
#include "framework/app/message.h"
#include "text_ids.h"

namespace vr::cells {

struct Failure : std::runtime_error {
  Failure(DriverCode code, const std::string& text) : runtime_error(text), code(code) {}
  // The text is one of the resources, filled with the arguments.
  Failure(DriverCode code, uint32_t textId, MessageArguments arguments = {})
      : Failure(code, formatMessage(textId, arguments).value_or("")) {}

  DriverCode code;
};

// Frees what the driver has handed out, and empties the pointer. `Block` is the class as which the driver
// made it; the engine mostly knows only a base of that.
template <class Block, class HandedOut>
void takeBack(HandedOut*& pointer) {
  const std::unique_ptr<Block> owned(static_cast<Block*>(std::exchange(pointer, nullptr)));
}

// Runs the body of an entry, and answers Ok unless it throws.
template <class Body>
DriverCode answer(DriverMessage message, Body body) noexcept {
  try {
    body();
    return DriverCode::Ok;
  } catch (const Failure& failure) {
    return driverFailure(message, failure.code, failure.what());
  } catch (const std::bad_alloc&) {
    return DriverCode::MemoryFull;
  } catch (const std::exception& exception) {
    return driverFailure(message, DriverCode::Failed, exception.what());
  } catch (...) {
    return DriverCode::Failed;
  }
}

}  // namespace vr::cells
