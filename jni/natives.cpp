/*
 * Binds the methods of a Java object to the CDodiv album that belongs to it. A native gets the
 * album through g_albums, copies Java's texts and arrays into C++ values, calls the album and
 * converts the answer. Without an album it does nothing, or answers zero, null or an error code.
 * Plain operations go through Forwarded, the others have a function of their own, and
 * gDodivMethods lists them. nativeInit must run before nativeSetup, because it finds the field
 * that holds the album and the methods that the listeners call.
 */
#include "jni/natives.h"

#include <algorithm>
#include <atomic>
#include <optional>
#include <string>
#include <vector>

#include "Kv4Prj/framework/log.h"
#include "jni/album.h"
#include "jni/java_listeners.h"
#include "jni/worker.h"
#include "platform/text.h"

namespace {

// In UTF-16 units.
constexpr size_t kLongestText = 511;
// For thumbnails and the photos of nativeSetFiles, also in UTF-16 units. Other paths that go
// through shortText may have up to kLongestText.
constexpr size_t kLongestPath = 259;

PeerField<CDodiv> g_albums;
// Written by nativeInit and read by nativeSetup, which may run on different threads. They stay
// null if the method wasn't found, and the listeners then call nothing.
std::atomic<jmethodID> g_postEvent, g_detectFaces;

// The caller shares ownership of the album, so one that is released meanwhile lives on until the
// native has returned. The result is null before nativeSetup and after nativeRelease.
std::shared_ptr<CDodiv> getDodiv(JNIEnv* java, jobject self) { return g_albums.get(java, self); }

void setDodiv(JNIEnv* java, jobject self, std::shared_ptr<CDodiv> album) { g_albums.set(java, self, std::move(album)); }

// --- Natives that are operations of the album, with the same arguments

template <class Answer>
struct InJava {
    using Type = Answer;
};
// Java passes a boolean as a byte of its own type, so the native's signature must have jboolean
// where the album has bool.
template <>
struct InJava<bool> {
    using Type = jboolean;
};
// Java has no unsigned int. The bits stay the same on the way: 4294967295 from the album is -1 in
// Java, and the other way round.
template <>
struct InJava<uint32_t> {
    using Type = jint;
};

// Takes the operation itself as the template argument, so each one gets a plain function whose
// address can stand in the table. An operation that fits neither form below doesn't compile.
template <auto Operation>
struct Forwarded;

// For operations that aren't const, with any number of arguments. The parameters of the native are
// derived from those of the operation, so a change in CDodiv changes the native too, and its
// signature text in gDodivMethods must then be changed by hand.
template <class Answer, class... Arguments, Answer (CDodiv::*Operation)(Arguments...)>
struct Forwarded<Operation> {
    using Type = typename InJava<Answer>::Type;
    static Type call(JNIEnv* java, jobject self, typename InJava<Arguments>::Type... arguments) {
        const auto album = getDodiv(java, self);
        // Type() is zero for numbers and also valid for void, so one line serves operations with
        // and without an answer.
        return album ? static_cast<Type>((album.get()->*Operation)(arguments...)) : Type();
    }
    // Java sees a boolean.
    static jboolean isOne(JNIEnv* java, jobject self, typename InJava<Arguments>::Type... arguments) {
        // Just 1 becomes true. Answers such as 0, 2 or -1 give false, and so does a missing album,
        // whose answer is zero.
        return call(java, self, arguments...) == 1;
    }
};

// For getters. Const is part of a member function's type, so the form above doesn't match them.
template <class Answer, Answer (CDodiv::*Operation)() const>
struct Forwarded<Operation> {
    static typename InJava<Answer>::Type call(JNIEnv* java, jobject self) {
        const auto album = getDodiv(java, self);
        return album ? static_cast<typename InJava<Answer>::Type>((album.get()->*Operation)()) : 0;
    }
};

// --- The surface, whose changes are logged also without an album

void log(const char* line) { ZEL_LOG(LogPriority::Information, kFrameworkTag, "%s", line); }

void nativeSurfaceCreated(JNIEnv* java, jobject self) {
    // Logged before the album is looked up, so the log shows the order of surface events even when
    // there is nobody to receive them.
    log("surfaceCreated");
    if (const auto album = getDodiv(java, self)) album->SurfaceCreated();
}

void nativeSurfaceDestroy(JNIEnv* java, jobject self) {
    log("surfaceDestroy");
    if (const auto album = getDodiv(java, self)) album->SurfaceDestroy();
}

void nativeSurfaceChanged(JNIEnv* java, jobject self, jint width, jint height) {
    log("Entering surfaceChanged");
    if (const auto album = getDodiv(java, self)) album->SurfaceChanged(width, height);
    // The pair of lines encloses the album's work: an entry without its end in the log means that
    // the call hasn't come back.
    log("Leaving surfaceChanged");
}

// --- Natives with texts

// At most kLongestText units; a longer one is refused, with a line in the log if it has a name there.
std::optional<std::u16string> shortText(JNIEnv* java, jstring text, const char* name, const char* label) {
    // The length is checked before anything is copied: 511 units pass and 512 don't. Null counts
    // as 0 here and is refused by pathOf below, without a line in the log.
    const auto length = static_cast<size_t>(text ? java->GetStringLength(text) : 0);
    if (length > kLongestText) {
        if (name) ZEL_LOG(LogPriority::Error, kFrameworkTag, "%s is too long, length=%zu", name, length);
        return std::nullopt;
    }
    auto taken = pathOf(java, text);
    if (taken && label)
        ZEL_LOG(LogPriority::Information, kFrameworkTag, "%s: %s, length=%zu", label, toUtf8(*taken).c_str(), length);
    return taken;
}

// For album operations that take one text. The text is read, and perhaps logged, even if there is
// no album. The pointer passed on is valid only during the call, as the copy ends with this
// function.
template <void (CDodiv::*Operation)(const char16_t*)>
void withText(JNIEnv* java, jobject self, jstring text, const char* name, const char* label) {
    const auto taken = shortText(java, text, name, label);
    const auto album = getDodiv(java, self);
    if (taken && album) (album.get()->*Operation)(taken->c_str());
}

void nativeSetContentPath(JNIEnv* java, jobject self, jstring path) {
    withText<&CDodiv::SetContentPath>(java, self, path, "Path name", "Content path");
}

void nativeLoadTemplate(JNIEnv* java, jobject self, jstring path) {
    withText<&CDodiv::LoadThemes>(java, self, path, "Products name", "Products");
}

void nativeSaveAs(JNIEnv* java, jobject self, jstring path) {
    withText<&CDodiv::SaveAs>(java, self, path, "Products name", "Products");
}

void nativeSetDodivTitle(JNIEnv* java, jobject self, jstring title) {
    // Without a name, a title that is too long is ignored silently.
    withText<&CDodiv::SetDodivTitle>(java, self, title, nullptr, "setDodivTitle");
}

void nativeSetDodivText(JNIEnv* java, jobject self, jstring text) {
    withText<&CDodiv::SetDodivText>(java, self, text, nullptr, "setDodivText");
}

void nativeSetLogo(JNIEnv* java, jobject self, jstring logo, jstring second) {
    // Both texts must be usable: if either is null, too long or has a zero inside, the logo stays
    // as it is. Only the first one is logged.
    const auto first = shortText(java, logo, nullptr, "setLogoText"), other = shortText(java, second, nullptr, nullptr);
    const auto album = getDodiv(java, self);
    if (first && other && album) album->SetLogo(first->c_str(), other->c_str());
}

void onDragDrop(JNIEnv* java, jobject self, jstring photo, jint x, jint y) {
    const auto path = shortText(java, photo, "File name", nullptr);
    const auto album = getDodiv(java, self);
    if (path && album) album->OnDragDrop(path->c_str(), x, y);
}

void setText(JNIEnv* java, jobject self, jstring text) {
    const auto album = getDodiv(java, self);
    if (!album) return;
    const auto taken = textOf(java, text);
    // Unlike the setters above, this one hands null on to the album instead of ignoring it, and
    // sets no limit to the length.
    album->SetText(taken ? taken->c_str() : nullptr);
}

jstring nativeGetName(JNIEnv* java, jobject self) {
    const auto album = getDodiv(java, self);
    std::u16string name;
    // Java gets null without an album, when GetName answers false, and when the string can't be
    // made.
    return album && album->GetName(name) ? toJavaText(java, name) : nullptr;
}

void nativeSetName(JNIEnv* java, jobject self, jstring name) {
    const auto album = getDodiv(java, self);
    const auto taken = textOf(java, name);
    if (album && taken) album->SetName(taken->c_str());
}

void nativeSaveThumbnail(JNIEnv* java, jobject self, jstring file) {
    const auto path = pathOf(java, file);
    // An empty path is refused as well as a null one, and both are logged with length 0. The
    // longest that passes has 259 units.
    if (!path || path->empty() || path->size() > kLongestPath) {
        ZEL_LOG(LogPriority::Error, kFrameworkTag, "Thumbnail file name is invalid, length=%zu",
                path ? path->size() : 0);
        return;
    }
    if (const auto album = getDodiv(java, self)) album->SaveThumbnail(path->c_str());
}

// --- Texts in arrays

// Local references are few, so each goes at once.
template <class Take>
void forEachText(JNIEnv* java, jobjectArray texts, jsize count, Take take) {
    // Null elements are skipped but still counted, so the index that `take` gets is the place in
    // the Java array. With a count of 0 the array isn't touched, which lets callers pass a null
    // one.
    for (jsize i = 0; i < count; ++i) {
        const auto text = static_cast<jstring>(java->GetObjectArrayElement(texts, i));
        if (!text) continue;
        take(i, text);
        java->DeleteLocalRef(text);
    }
}

void nativeSetFiles(JNIEnv* java, jobject self, jobjectArray files) {
    const auto album = getDodiv(java, self);
    if (!album) return;
    std::vector<CQuvStringW> photos;
    // A null array gives an empty list, which is still passed to the album. Elements that are null
    // or refused leave no gap: the photos after them move up and keep their order.
    forEachText(java, files, files ? java->GetArrayLength(files) : 0, [&](jsize, jstring file) {
        const auto path = pathOf(java, file);
        if (path && path->size() <= kLongestPath)
            photos.emplace_back(*path);
        else
            logLeftOut(textOf(java, file)->c_str(), "its path is too long");
    });
    album->SetFiles(std::move(photos));
}

// As many as there are pages. Of a shorter array the rest stays empty.
std::vector<PageSound> soundsOf(JNIEnv* java, jobjectArray paths, jintArray pages, jintArray durations) {
    const auto numbersOf = [&](jintArray array) {
        std::vector<jint> numbers(static_cast<size_t>(array ? java->GetArrayLength(array) : 0));
        if (!numbers.empty()) java->GetIntArrayRegion(array, 0, static_cast<jsize>(numbers.size()), numbers.data());
        return numbers;
    };
    const std::vector<jint> onPages = numbersOf(pages), lasting = numbersOf(durations);
    // The pages decide the size. With 3 pages, 2 durations and 5 paths there are three sounds: the
    // third keeps the duration that PageSound starts with, and the last two paths are ignored.
    std::vector<PageSound> sounds(onPages.size());
    for (size_t i = 0; i < sounds.size(); ++i) {
        sounds[i].page = onPages[i];
        if (i < lasting.size()) sounds[i].duration = lasting[i];
    }
    const auto count = static_cast<jsize>(sounds.size());
    // The smaller count keeps both sides in range: the index is used for the Java array and for
    // `sounds`. A path that is null or has a zero inside becomes an empty one.
    forEachText(java, paths, paths ? std::min(count, java->GetArrayLength(paths)) : 0,
                [&](jsize i, jstring path) { sounds[i].path = utf8PathOf(java, path).value_or(""); });
    return sounds;
}

jint nativeCreateShareFile(JNIEnv* java, jobject self, jstring target, jstring folder, jint quality, jint size,
                           jstring intro, jstring music, jstring extra, jstring lastCover, jobjectArray soundPaths,
                           jintArray soundPages, jintArray soundDurations) {
    const auto targetPath = utf8PathOf(java, target), folderPath = utf8PathOf(java, folder);
    // The two paths are checked before the album, so a call that lacks both a path and an album
    // answers kBadArgument.
    if (!targetPath || !folderPath) return kBadArgument;
    const auto album = getDodiv(java, self);
    if (!album) return kNotReady;
    std::optional<std::string> paths[4];
    const char* given[4] = {};
    const jstring files[] = {intro, music, extra, lastCover};
    // An optional file that is null or has a zero inside stays a null pointer for the album. The
    // others point into `paths`, which must therefore live until CreateShareFile returns.
    for (int i = 0; i < 4; ++i)
        if ((paths[i] = utf8PathOf(java, files[i]))) given[i] = paths[i]->c_str();
    return static_cast<jint>(album->CreateShareFile(targetPath->c_str(), folderPath->c_str(), quality, size, given[0],
                                                    given[1], given[2], given[3],
                                                    soundsOf(java, soundPaths, soundPages, soundDurations)));
}

// --- Life, and books

void nativeInit(JNIEnv* java, jclass type) {
    // Without the field no album could ever be stored, so the callbacks aren't looked up either.
    if (!g_albums.find(java, type)) return logFailure("Can't find Dodiv.mNativeContext");
    const auto callback = [&](const char* name, const char* signature) {
        const jmethodID method = java->GetStaticMethodID(type, name, signature);
        // A failed lookup leaves an exception pending, which must be cleared before the next one.
        // A missing method isn't fatal: its listener stays silent, and the other method is still
        // looked up.
        if (!threw(java)) return method;
        ZEL_LOG(LogPriority::Error, kFrameworkTag, "Can't find Dodiv.%s", name);
        return jmethodID();
    };
    g_postEvent = callback(kPostEvent, kPostEventSignature);
    g_detectFaces = callback("DetectFaces", "(Ljava/lang/Object;Ljava/lang/String;)Ljava/lang/Object;");
}

// Storing null gives up the object's share in the album. Doing it again changes nothing, so both
// nativeRelease and nativeFinalize may lead here, and nativeSetup uses it too.
void nativeRelease(JNIEnv* java, jobject self) { setDodiv(java, self, nullptr); }

void nativeSetup(JNIEnv* java, jobject self, jobject reference, jstring catalog, jstring moduleFile,
                 jstring materialFile, jstring contentsFile, jboolean detectFaces) {
    constexpr const char* kLabels[] = {"Catalog", "Module", "material", "contents"};
    const jstring files[] = {catalog, moduleFile, materialFile, contentsFile};
    std::u16string paths[4];
    for (int i = 0; i < 4; ++i) {
        auto path = pathOf(java, files[i]);
        // The paths are read before the old album is touched. If one is null or has a zero inside,
        // the object keeps the album it had.
        if (!path) return;
        paths[i] = std::move(*path);
        const std::string length = i == 0 ? ", length=" + std::to_string(paths[i].size()) : "";
        ZEL_LOG(LogPriority::Information, kFrameworkTag, "%s file name: %s%s", kLabels[i], toUtf8(paths[i]).c_str(),
                length.c_str());
    }
    // The old album's book should not take memory while another one is made.
    auto before = getDodiv(java, self);
    // The order matters. `before` keeps the old album alive after the release, so that its GL
    // names can still be taken. The reset then drops this last share here, and only afterwards is
    // the new album made. A native on another thread that still holds the old one delays its end.
    nativeRelease(java, self);
    const GlNames left = before ? before->TakeNames() : GlNames();
    before.reset();
    const auto album = makeShared<CDodiv>(paths[0].c_str(), paths[1].c_str(), paths[2].c_str(), paths[3].c_str());
    album->SetListener(std::make_shared<CDodivListener>(java, self, reference, g_postEvent));
    album->SetFaceDetectListener(std::make_shared<CFaceDetectListener>(java, self, reference, g_detectFaces));
    album->enableFaceDetection(detectFaces);
    // Hands the GL names of the old album to the new one. For a first setup `left` is just an
    // empty GlNames.
    album->ContinueAfter(left);
    // Stored last, so other natives find the album only once it has its listeners and settings.
    // Until then they behave as if there were none.
    setDodiv(java, self, album);
}

jint nativeCreateBook(JNIEnv* java, jobject self, jstring templateName, jstring coverName) {
    const auto name = shortText(java, templateName, "Template name", "Template");
    const auto album = getDodiv(java, self);
    // A refused name or a missing album answers 0, and the album isn't called.
    if (!name || !album) return 0;
    // The cover is optional: null becomes an empty path. Its temporary string lives until
    // CreateBook has returned.
    return album->CreateBook(name->c_str(), utf8PathOf(java, coverName).value_or("").c_str());
}

jint nativeReloadBook(JNIEnv* java, jobject self, jstring templateName, jstring projectFile, jstring coverName) {
    const auto name = shortText(java, templateName, "Template name", "Template");
    const auto file = shortText(java, projectFile, "Project file name", "prjfileName");
    const auto album = getDodiv(java, self);
    // The project file is as necessary as the template; only the cover may be missing.
    if (!name || !file || !album) return 0;
    return album->ReloadBook(name->c_str(), file->c_str(), utf8PathOf(java, coverName).value_or("").c_str());
}

void setPadding(JNIEnv* java, jobject self, jint left, jint top, jint right, jint bottom) {
    if (const auto album = getDodiv(java, self)) album->SetPadding({left, top, right, bottom});
}

void setSpacing(JNIEnv* java, jobject self, jint x, jint y) {
    if (const auto album = getDodiv(java, self)) album->SetSpacing({x, y});
}

// --- What the album doesn't keep

jstring noText(JNIEnv*, jobject) { return nullptr; }
// These setters and getters exist so that Java's declarations have something to bind to. A text
// that is set is dropped, and reading it gives null.
void ignoreText(JNIEnv*, jobject, jstring) {}

}  // namespace

// Each entry joins a Java name and signature to a function. The signature must agree with the Java
// declaration and with the C++ parameters: "(IFF)Z" stands for an int, two floats and a boolean
// answer. Operations whose answer is a code use isOne where Java declares a boolean, while those
// that already answer bool can use call.
const JNINativeMethod gDodivMethods[] = {
    native("nativeInit", "()V", nativeInit),
    native("nativeSetup",
           "(Ljava/lang/Object;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Z)V",
           nativeSetup),
    native("nativeFinalize", "()V", nativeRelease),
    native("nativeRelease", "()V", nativeRelease),
    native("nativeReset", "()V", Forwarded<&CDodiv::Reset>::call),
    native("nativeSurfaceCreated", "()V", nativeSurfaceCreated),
    native("nativeSurfaceDestroy", "()V", nativeSurfaceDestroy),
    native("nativeSurfaceChanged", "(II)V", nativeSurfaceChanged),
    native("nativeSetDisplayArea", "(IIII)V", Forwarded<&CDodiv::SetDisplayArea>::call),
    native("nativeDrawFrame", "()V", Forwarded<&CDodiv::DrawFrame>::call),
    native("nativeSetTurnPageTime", "(I)V", Forwarded<&CDodiv::SetTurnPageTime>::call),
    native("nativeSeekTo", "(I)I", Forwarded<&CDodiv::SeekTo>::call),
    native("nativeSeekToNext", "()I", Forwarded<&CDodiv::SeekToNext>::call),
    native("nativeSeekToPrevious", "()I", Forwarded<&CDodiv::SeekToPrevious>::call),
    native("nativeSetFiles", "([Ljava/lang/String;)V", nativeSetFiles),
    native("nativeSetContentPath", "(Ljava/lang/String;)V", nativeSetContentPath),
    native("nativeLoadTemplate", "(Ljava/lang/String;)V", nativeLoadTemplate),
    native("nativeSaveAs", "(Ljava/lang/String;)V", nativeSaveAs),
    native("nativeReloadBook", "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;)I", nativeReloadBook),
    native("nativeCreateBook", "(Ljava/lang/String;Ljava/lang/String;)I", nativeCreateBook),
    native("nativeGetPageNum", "()I", Forwarded<&CDodiv::GetBookPageNum>::call),
    native("nativeGetPos", "()I", Forwarded<&CDodiv::GetPos>::call),
    native("nativeGetName", "()Ljava/lang/String;", nativeGetName),
    native("nativeSetName", "(Ljava/lang/String;)V", nativeSetName),
    native("nativeGetAuthor", "()Ljava/lang/String;", noText),
    native("nativeSetAuthor", "(Ljava/lang/String;)V", ignoreText),
    native("nativeGetContactInfo", "()Ljava/lang/String;", noText),
    native("nativeSetContactInfo", "(Ljava/lang/String;)V", ignoreText),
    native("nativeGetCreateDate", "()Ljava/lang/String;", noText),
    native("nativeSetCreateDate", "(Ljava/lang/String;)V", ignoreText),
    native("nativeSaveThumbnail", "(Ljava/lang/String;)V", nativeSaveThumbnail),
    native("nativeCreateShareFile",
           "(Ljava/lang/String;Ljava/lang/String;IILjava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/"
           "String;[Ljava/lang/String;[I[I)I",
           nativeCreateShareFile),
    native("setPadding", "(IIII)V", setPadding),
    native("setSpacing", "(II)V", setSpacing),
    native("setCellX", "(I)V", Forwarded<&CDodiv::SetCellX>::call),
    native("setCellY", "(I)V", Forwarded<&CDodiv::SetCellY>::call),
    native("getState", "()I", Forwarded<&CDodiv::GetState>::call),
    native("onShowPress", "(FF)Z", Forwarded<&CDodiv::OnShowPress>::isOne),
    native("setText", "(Ljava/lang/String;)V", setText),
    native("onClick", "(FF)Z", Forwarded<&CDodiv::OnClick>::isOne),
    native("onDoubleClick", "(FF)Z", Forwarded<&CDodiv::OnDoubleClick>::isOne),
    native("onScroll", "(IFFFFFF)Z", Forwarded<&CDodiv::OnScroll>::isOne),
    native("onFling", "(FF)Z", Forwarded<&CDodiv::OnFling>::isOne),
    native("onDrag", "(IFF)Z", Forwarded<&CDodiv::OnDrag>::isOne),
    native("enterMultiPage", "()Z", Forwarded<&CDodiv::EnterMultiPage>::isOne),
    native("exitMultiPage", "()Z", Forwarded<&CDodiv::ExitMultiPage>::isOne),
    native("insertBlankPage", "(I)Z", Forwarded<&CDodiv::InsertBlankPage>::isOne),
    native("removePage", "(I)Z", Forwarded<&CDodiv::RemovePage>::isOne),
    native("onDragDrop", "(Ljava/lang/String;II)V", onDragDrop),
    native("onDragOver", "(II)I", Forwarded<&CDodiv::OnDragOver>::call),
    native("onMultiTouchBegin", "(IIII)Z", Forwarded<&CDodiv::OnMultiTouchBegin>::isOne),
    native("onMultiTouchMove", "(IIIIFD)Z", Forwarded<&CDodiv::OnMultiTouchMove>::isOne),
    native("onMultiTouchEnd", "(IIIIFD)V", Forwarded<&CDodiv::OnMultiTouchEnd>::call),
    native("nativeExitEdit", "()V", Forwarded<&CDodiv::ExitEdit>::call),
    native("nativeEntryEdit", "()V", Forwarded<&CDodiv::EntryEdit>::call),
    native("isAnimation", "()Z", Forwarded<&CDodiv::isAnimation>::call),
    native("setPreserveEGLContextOnPause", "(Z)V", Forwarded<&CDodiv::setPreserveEGLContextOnPause>::call),
    native("getUserTextCount", "()I", Forwarded<&CDodiv::GetUserTextCount>::call),
    native("getUserPhotoCount", "()I", Forwarded<&CDodiv::GetUserPhotoCount>::call),
    native("doExitGL", "()V", Forwarded<&CDodiv::doExitGL>::call),
    native("nativeGetButterflyFlag", "()Z", Forwarded<&CDodiv::GetButterflyFlag>::call),
    native("nativeGetProductId", "()I", Forwarded<&CDodiv::GetProductId>::call),
    native("nativeSetChineseVersion", "(Z)V", Forwarded<&CDodiv::SetChineseVersion>::call),
    native("nativeSetDodivTitle", "(Ljava/lang/String;)V", nativeSetDodivTitle),
    native("nativeSetDodivText", "(Ljava/lang/String;)V", nativeSetDodivText),
    native("nativeSetLogo", "(Ljava/lang/String;Ljava/lang/String;)V", nativeSetLogo),
};
