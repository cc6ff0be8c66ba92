#pragma once
#include <doctest/doctest.h>

#include "pch.h"
