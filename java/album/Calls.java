package album;

import java.lang.reflect.InvocationTargetException;
import java.lang.reflect.Method;
import java.lang.reflect.Modifier;
import java.util.Arrays;
import java.util.List;
import java.util.Set;
import java.util.TreeSet;

/** Calls the natives of an object by their names, and knows which ones it has called. */
final class Calls {
    private final Object object;
    private final Set<String> left = new TreeSet<>();

    Calls(Object object) {
        this.object = object;
        for (Method method : natives(object.getClass())) left.add(method.getName());
    }

    static List<Method> natives(Class<?> type) {
        return Arrays.stream(type.getDeclaredMethods()).filter(each -> Modifier.isNative(each.getModifiers()))
                .peek(each -> each.setAccessible(true)).toList();
    }

    /** Those that nobody has called yet. */
    Set<String> left() {
        return left;
    }

    @SuppressWarnings("unchecked")
    <T> T call(String name, Object... arguments) {
        Method method = natives(object.getClass()).stream().filter(each -> each.getName().equals(name)).findFirst()
                .orElseThrow(() -> new AssertionError("no native " + name));
        left.remove(name);
        return (T) call(object, method, arguments);
    }

    static Object call(Object object, Method method, Object... arguments) {
        try {
            return method.invoke(object, arguments);
        } catch (InvocationTargetException error) {
            throw new AssertionError(method.getName() + " threw", error.getCause());
        } catch (IllegalAccessException error) {
            throw new AssertionError(error);
        }
    }

    /** The same value for every argument of a type: what a careless caller passes. */
    static Object[] arguments(Method method, int number, double fraction, Object reference) {
        return Arrays.stream(method.getParameterTypes()).map(type -> {
            if (type == int.class) return (Object) number;
            if (type == float.class) return (Object) (float) fraction;
            if (type == double.class) return (Object) fraction;
            if (type == boolean.class) return (Object) false;
            return type.isInstance(reference) ? reference : null;
        }).toArray();
    }
}
