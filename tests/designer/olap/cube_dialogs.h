// The dialogs through which a user reaches a cube.
#pragma once
#include <cstdint>
