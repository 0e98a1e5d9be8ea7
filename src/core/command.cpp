#include "core/command.h"

CommandLineState command;
