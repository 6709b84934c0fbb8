#pragma once

#include <cstdint>

constexpr int32_t kTestFailure = 100;  // a code that only the test plug-ins have words for
