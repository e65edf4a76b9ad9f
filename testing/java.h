#pragma once

// A Java virtual machine inside a test program, where ZEL_JAVA is defined: on the build machine, without sanitizers.
#ifdef ZEL_JAVA

#include <dlfcn.h>
#include <jni.h>

#include <cstdlib>
#include <iterator>

// The environment of the thread that asked first. A process can have one machine only, so it stays until the end. It
// sees the classes of java/ and watches over every call; null when it does not start.
inline JNIEnv* startedJava() {
    static JNIEnv* const environment = []() -> JNIEnv* {
        void* library = dlopen(ZEL_JAVA, RTLD_NOW | RTLD_GLOBAL);
        if (!library) return nullptr;
        using Create = jint (*)(JavaVM**, void**, void*);
        const auto create = reinterpret_cast<Create>(dlsym(library, "JNI_CreateJavaVM"));
        JavaVMOption options[3] = {};
        options[0].optionString = const_cast<char*>("-Djava.class.path=" ZEL_CLASSES);
        options[1].optionString = const_cast<char*>("-Djava.library.path=" ZEL_LIBRARIES);
        options[2].optionString = const_cast<char*>("-Xcheck:jni");
        JavaVMInitArgs arguments{JNI_VERSION_1_6, std::size(options), options, JNI_FALSE};
        JavaVM* machine;
        void* started;
        if (!create || create(&machine, &started, &arguments) != JNI_OK) return nullptr;
        // Before the library's own globals go: it checks the process's signals until it is told to end.
        static JavaVM* const running = machine;
        std::atexit([] { running->DestroyJavaVM(); });
        return static_cast<JNIEnv*>(started);
    }();
    return environment;
}

#endif
