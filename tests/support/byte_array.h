// The bytes that a client gets in a variant. Anything else in it fails the test.
#pragma once
#include <string>

#include "platform/com/variant.h"

std::string bytesOf(const vr::VARIANT& array);
