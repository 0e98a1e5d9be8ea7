// The chips that a manufacturing command is meant for, by its switch -r7v, -orv, -j9, -brk or -tmb.
#pragma once

enum FactoryFamily : int {
    kNoFactoryFamily = 0,
    kFactoryR7V = 2,
    kFactoryOrvell = 3,
    kFactoryJ9 = 5,  // 8 Gb chips, for their NVRAM alone
    kFactoryBreska = 6,
    kFactoryTamber = 7,
};
