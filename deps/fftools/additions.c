/* What the patched lines of the tool call. */

/* exit_program() unwinds the stack. What a function then still owns is named with RELEASE(), which
 * does nothing on the ordinary ways out: they free it themselves. */
typedef struct Release {
    void (*release)(void *owned);
    void *owned;
} Release;

static int stopping;

static inline void release_if_stopping(Release *r)
{
    if (stopping && r->owned)
        r->release(r->owned);
}

#define RELEASE_NAME_(line) release_##line
#define RELEASE_NAME(line) RELEASE_NAME_(line)
#define RELEASE(function, pointer)                                                          \
    __attribute__((cleanup(release_if_stopping))) Release RELEASE_NAME(__LINE__) = {        \
        (void (*)(void *))function, pointer }

typedef struct Dictionaries {
    AVDictionary ***array;
    int count;
} Dictionaries;

static void free_dictionaries(Dictionaries *dicts)
{
    for (int i = 0; i < dicts->count; i++)
        av_dict_free(&(*dicts->array)[i]);
    av_freep(dicts->array);
}

/* A listed input is closed with the others. */
static void close_unlisted_input(AVFormatContext **input)
{
    for (int i = 0; i < nb_input_files; i++)
        if (input_files[i] && input_files[i]->ctx == *input)
            return;
    avformat_close_input(input);
}

/* What the program frees only after a complete run. */
static void release_output_stream(OutputStream *ost)
{
    if (ost->logfile)
        fclose(ost->logfile);
    if (ost->enc_ctx) {
        av_freep(&ost->enc_ctx->stats_in);
        av_freep(&ost->enc_ctx->chroma_intra_matrix);
    }
    av_freep(&ost->forced_kf_pts);
    av_freep(&ost->apad);
    av_freep(&ost->disposition);
    av_dict_free(&ost->resample_opts);
    for (int i = 0; i < FF_ARRAY_ELEMS(ost->behind_end); i++)
        av_packet_unref(&ost->behind_end[i]);
}

/* Whether writing one would destroy the other, under whatever name. */
static int is_same_file(const char *output, const char *input)
{
    struct stat out, in;

    av_strstart(output, "file:", &output);
    av_strstart(input, "file:", &input);
    if (stat(output, &out) || stat(input, &in) || !S_ISREG(out.st_mode))
        return !strcmp(output, input);
    return out.st_dev == in.st_dev && out.st_ino == in.st_ino;
}

static int open_with_retry(AVIOContext **pb, const char *name, int flags,
                           const AVIOInterruptCB *interrupt, AVDictionary **options)
{
    int ret = avio_open2(pb, name, flags, interrupt, options);

    if (ret < 0) {
        av_log(NULL, AV_LOG_ERROR, "Could not open file retry later: %s - %s\n", name,
               av_err2str(ret));
        ret = avio_open2(pb, name, flags, interrupt, options);
        if (ret < 0)
            av_log(NULL, AV_LOG_ERROR, "Could not open file again: %s - %s\n", name,
                   av_err2str(ret));
    }
    return ret;
}

static void count_used_streams(InputFile *file)
{
    if (file->ists_counted)
        return;
    file->ists_counted = 1;
    file->istsEnableCount = 0;
    for (int i = 0; i < file->nb_streams; i++)
        file->istsEnableCount += !input_streams[file->ist_index + i]->discard;
    av_log(file->ctx, AV_LOG_INFO, "ifile->istsEnableCount = %d.\n", file->istsEnableCount);
}

/* A looped stream that is copied has no decoded frame to tell how long its last packet lasts. */
static int64_t average_packet_duration(const InputStream *ist)
{
    return ist->first_pass_packets < 2 ? 1 : ist->first_pass_span / (ist->first_pass_packets - 1);
}

/* Music that is trimmed by copying its packets. Nothing else in the file needs to stay in step. */
static int is_lone_audio(const InputStream *ist, const InputFile *file)
{
    return ist->dec_ctx->codec_type == AVMEDIA_TYPE_AUDIO && file->istsEnableCount == 1 && !copy_ts;
}

/* A restart may leave out what the first pass began with, such as the encoder's padding. Copied music
 * then goes on right behind its last packet, whatever `first` is. */
static void close_gap(InputFile *file, const AVPacket *first)
{
    const InputStream *ist = input_streams[file->ist_index + first->stream_index];
    const AVRational time_base = ist->st->time_base;

    if (!is_lone_audio(ist, file) || ist->discard || ist->decoding_needed ||
        first->pts == AV_NOPTS_VALUE || ist->max_pts < ist->min_pts)
        return;
    file->duration = ist->max_pts + average_packet_duration(ist) - first->pts -
                     av_rescale_q(file->ts_offset, AV_TIME_BASE_Q, time_base);
    file->time_base = time_base;
}

/* Whether more than half of the packet lies before the start that was asked for. */
static int lies_before_start(const InputStream *ist, const InputFile *file)
{
    if (file->start_time == AV_NOPTS_VALUE || ist->pts >= 0 || ist->next_pts >= -ist->pts)
        return 0;
    av_log(NULL, AV_LOG_INFO, "Drop Audio packet for pts = %s < 0, next_pts=%s\n",
           av_ts2timestr(ist->pts, &AV_TIME_BASE_Q), av_ts2timestr(ist->next_pts, &AV_TIME_BASE_Q));
    return 1;
}

/* Some containers count pictures instead of time. By such a clock, a cut between two of them would
 * move all by up to half a picture, and the sound not: what is decoded is timed in microseconds. */
static AVRational picture_clock(const InputStream *ist)
{
    const AVRational own = ist->st->time_base;
    const int counts = ist->st->codecpar->codec_type == AVMEDIA_TYPE_VIDEO && av_q2d(own) > 0.005;

    return is_cmd_job() && counts && !ist->framerate.num ? AV_TIME_BASE_Q : own;
}

/* A time of the stream by that clock. */
static int64_t picture_time(const InputStream *ist, int64_t time)
{
    const AVRational own = ist->st->time_base, clock = picture_clock(ist);
    const int64_t offset = input_files[ist->file_index]->ts_offset;

    if (time == AV_NOPTS_VALUE || !av_cmp_q(clock, own))
        return time;
    return av_rescale_q(time - av_rescale_q(offset, AV_TIME_BASE_Q, own), own, clock) + offset;
}

static void do_streamcopy(InputStream *ist, OutputStream *ost, const AVPacket *pkt);

/* Copying ends when pictures behind the end would be decoded. Some that are shown there are stored
 * earlier: they wait until one follows that is shown before the end, and may refer to them. */
static int waits_behind_end(InputStream *ist, OutputStream *ost, const AVPacket *pkt)
{
    const OutputFile *of = output_files[ost->file_index];
    int64_t end = input_files[ist->file_index]->recording_time;

    if (of->recording_time != INT64_MAX)
        end = FFMIN(end, of->recording_time + (of->start_time == AV_NOPTS_VALUE ? 0 : of->start_time));
    if (ist->dec_ctx->codec_type != AVMEDIA_TYPE_VIDEO || end == INT64_MAX || copy_ts ||
        pkt->pts == AV_NOPTS_VALUE || ost->writes_behind_end)
        return 0;
    if (av_rescale_q(pkt->pts, ist->st->time_base, AV_TIME_BASE_Q) >= end &&
        ost->behind_end_count < FF_ARRAY_ELEMS(ost->behind_end))
        return av_packet_ref(&ost->behind_end[ost->behind_end_count++], pkt) >= 0;

    ost->writes_behind_end = 1;
    for (int i = 0; i < ost->behind_end_count; i++) {
        ost->behind_end[i].flags |= AV_PKT_FLAG_DISCARD; /* some containers can hide it */
        do_streamcopy(ist, ost, &ost->behind_end[i]);
        av_packet_unref(&ost->behind_end[i]);
    }
    ost->behind_end_count = ost->writes_behind_end = 0;
    return 0;
}

/* Applies -metadata:s rotate=ANGLE, so that a reader of the output finds that angle again. */
static void override_rotation(OutputStream *ost)
{
    const double angle = ost->rotate_override_value;
    int32_t *matrix;

    if (!ost->rotate_overridden)
        return;
    matrix = (int32_t *)av_stream_new_side_data(ost->st, AV_PKT_DATA_DISPLAYMATRIX,
                                                9 * sizeof(*matrix));
    if (matrix)
        av_display_rotation_set(matrix, angle);
    if (ost->stream_copy && av_dict_get(ost->st->metadata, "rotate", NULL, 0)) {
        char text[32];
        snprintf(text, sizeof(text), "%g", angle < 0 ? angle + 360 : angle);
        av_dict_set(&ost->st->metadata, "rotate", isnan(angle) ? NULL : text, 0);
    }
    if (matrix)
        av_log(NULL, AV_LOG_INFO, "rotate overridden is %f, displaymatrix=%f\n", angle,
               av_display_rotation_get(matrix));
}

/* When the stream ends by the clock of its packets, in microseconds; AV_NOPTS_VALUE if unknown. */
static int64_t find_stream_end(const InputStream *ist)
{
    const InputFile *file = input_files[ist->file_index];
    const AVStream *st = ist->st;

    if (st->start_time != AV_NOPTS_VALUE && st->duration > 0)
        return av_rescale_q(st->start_time + st->duration, st->time_base, AV_TIME_BASE_Q) +
               file->ts_offset;
    if (file->ctx->nb_streams == 1 && file->ctx->duration > 0)
        return FFMAX(file->ctx->start_time, 0) + file->ctx->duration + file->ts_offset;
    return AV_NOPTS_VALUE;
}

/* Where a file tells only when to decode, its first picture is meant for the time of the first
 * decoding. The readers take that for the time at which the next one is decoded. Copies are for
 * other readers, and would begin before 0. */
static void adjust_decoding_times(const InputStream *ist, AVPacket *pkt)
{
    const char *reader = input_files[ist->file_index]->ctx->iformat->name;
    const AVStream *st = ist->st;
    int64_t lead;

    if (!is_cmd_job() || !ist->decoding_needed || st->codecpar->codec_type != AVMEDIA_TYPE_VIDEO ||
        st->avg_frame_rate.num <= 0 || (strcmp(reader, "avi") && strcmp(reader, "mpegvideo")))
        return;
    lead = av_rescale_q(st->codecpar->video_delay, av_inv_q(st->avg_frame_rate), st->time_base);
    if (pkt->dts != AV_NOPTS_VALUE)
        pkt->dts -= lead;
    if (pkt->pts != AV_NOPTS_VALUE)
        pkt->pts -= lead;
}

/* When the last picture ends: with the stream, or with what was asked for, before the next one.
 * AV_NOPTS_VALUE when it isn't the last, or that isn't known. `frame`: how long the output shows a
 * picture that it ends with. All in microseconds. */
static int64_t find_last_picture_end(const InputStream *ist, int64_t next, int64_t *frame)
{
    const OutputFile *output = output_files[0];
    int64_t end = find_stream_end(ist), range = INT64_MAX;

    if (output->recording_time != INT64_MAX)
        range = output->recording_time + FFMAX(output->start_time, 0);
    if (next != INT64_MAX) {
        end = av_rescale_q(next, picture_clock(ist), AV_TIME_BASE_Q);
        if (end < range)
            return AV_NOPTS_VALUE;
    }
    *frame = get_cmd_long_picture() / 2;
    for (int i = 0; i < nb_output_streams; i++)
        if (output_streams[i]->frame_rate.num > 0)
            *frame = FFMIN(*frame, av_rescale(AV_TIME_BASE, output_streams[i]->frame_rate.den,
                                              output_streams[i]->frame_rate.num));
    return end == AV_NOPTS_VALUE ? end : FFMIN(end, range);
}
