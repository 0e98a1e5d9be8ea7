// Raw items and control blocks.
#include "iscsimgr/route/items.h"

#include "iscsimgr/api/frame.h"

using namespace iscsi;

u32 SDGetDataPassthru2(u32 handle, u32 itemWord, u32 dataLen, u32 options, u32 index, void* buffer, u32) {
    return call({__func__, kExitRc, {buffer}}, handle, [&](Slot& port) {
        return read_item(port, itemWord, {static_cast<u8*>(buffer), dataLen}, index, options);
    });
}

u32 SDSetDataPassthru2(u32 handle, u32 itemWord, u32 dataLen, u32 options, u32 index, const void* buffer,
                       u32) {
    return change({__func__, kExitRc, {buffer}}, handle, [&](Slot& port) {
        return set_item(port, itemWord, {static_cast<const u8*>(buffer), dataLen}, index, options);
    });
}

u32 SDGetDataPassthru(u32 handle, u32 itemWord, u32 dataLen, u32 options, u32 index, void* buffer) {
    return SDGetDataPassthru2(handle, itemWord, dataLen, options, index, buffer, 0);
}

u32 SDSetDataPassthru(u32 handle, u32 itemWord, u32 dataLen, u32 options, u32 index, const void* buffer) {
    return SDSetDataPassthru2(handle, itemWord, dataLen, options, index, buffer, 0);
}

u32 SDSendIOCB(u32 handle, const u8 iocb[64], u32 word0, u32 word1, u32 cmdLen, const void* cmd, u32* rspLen,
               void* rsp) {
    return act({__func__, kExitRc, {iocb, rspLen}}, handle, [&](Slot& port) {
        if ((cmdLen && !cmd) || (*rspLen && !rsp)) return ISCSI_INVALID_PARAMETER;
        return send_iocb(port,
                         {{iocb, 64},
                          word0,
                          word1,
                          {static_cast<const u8*>(cmd), cmdLen},
                          {static_cast<u8*>(rsp), *rspLen}},
                         *rspLen);
    });
}
