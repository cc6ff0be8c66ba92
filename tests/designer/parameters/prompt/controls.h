// The controls of "Enter Parameter Values".
#pragma once
#include <cstdint>
