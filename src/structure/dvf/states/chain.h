#pragma once

#include "structure/dvf/chain.h"
