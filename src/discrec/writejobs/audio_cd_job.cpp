#include "discrec/writejobs/audio_cd_job.h"

LTaskResult WriteAudioCd(LTaskProgress&, AudioCdBurnJob& job)
{
    job.result = kNotPossibleYet;
    return LTaskResult::Failed;
}
