#pragma once
#include "runtime.h"

extern "C" id objc_msgSend(id object, SEL name, ...);
